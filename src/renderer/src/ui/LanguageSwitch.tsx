// The choice of interface language, readable in both.

import { type Language, lang, setLang } from '../i18n'
import { Icon } from './icons/Icon'

/**
 * Shows the current language in a list and passes the picked one to setLang, keeping no state
 * here; its texts bypass tr and name both languages, so a reader of either finds it.
 */
export function LanguageSwitch({ className }: { className?: string }) {
  return (
    <label
      className={['language-switch', className].filter(Boolean).join(' ')}
      title="اللغة / Language"
      translate="no"
    >
      <Icon name="languages" size={18} />
      <select
        aria-label="لغة البرنامج / Language"
        value={lang}
        onChange={event => setLang(event.target.value as Language)}
      >
        <option value="ar">العربية</option>
        <option value="en">English</option>
      </select>
    </label>
  )
}
