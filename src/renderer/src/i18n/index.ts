// The interface language of the page.

export { setLang, startInterfaceLanguage, TRANSLATED } from './live'
export { whenOf } from './when'
export {
  COMMA,
  english,
  isolate,
  type Language,
  lang,
  nameInOrder,
  tr,
  trAs,
  trWith,
  uiLocale,
} from './words'
