// Translating the whole document into a new one.

import { trWith } from '../../../i18n'
import { carriedIn } from '../../../office'
import { guessDirection, TRANSLATE_ERRORS, TRANSLATE_LANGUAGES, translateText } from '../../../proofing'
import type { EditorContext } from '../../actions'
import { readSources } from '../../references'
import { finalText, translateDoc } from '../../review/translation'
import type { DocumentJson } from '../../schema'

/**
 * Asks for two languages and for leave to send the text, translates the document paragraph by
 * paragraph, and opens the result as a new document with the old one's layout. Cancelling either
 * dialog ends it before anything is sent.
 */
export async function translateDocument({ editor, actions }: EditorContext): Promise<void> {
  const { dialogs, layout, ydoc } = actions
  // Read twice: once for the guess and the character count, and again after both dialogs, so that
  // the translation starts from the document as it then stands.
  const content = () => editor.state.doc.toJSON() as DocumentJson
  const text = finalText(content())
  const guess = guessDirection(text)
  const options = TRANSLATE_LANGUAGES
  const fields = [
    { name: 'from', label: 'من', en: 'From', value: guess.from, options },
    { name: 'to', label: 'إلى', value: guess.to, options },
  ]
  const answer = await dialogs.form('ترجمة المستند', fields, 'ترجمة')
  // The same language on both sides, such as from 'ar' to 'ar', ends it as quietly as cancelling
  // does.
  if (!answer || answer.from === answer.to) return
  const warning = trWith(
    'سيُرسل نص المستند (نحو {0} حرف) إلى خدمة MyMemory على الإنترنت لترجمته، وتظهر الترجمة في مستند جديد. حدها المجاني نحو 5000 حرف في اليوم.',
    text.length,
  )
  if (!(await dialogs.confirm('إرسال النص إلى خدمة الترجمة', warning, { submit: 'متابعة' }))) return
  actions.toast('جارٍ ترجمة المستند…')
  // Once the document is closed nothing more of it is sent.
  const result = await translateDoc(content(), answer.to, async paragraph =>
    editor.isDestroyed ? { error: 'service' } : translateText(paragraph, answer.from, answer.to),
  )
  if (editor.isDestroyed) return
  if ('error' in result)
    return dialogs.info('تعذّرت الترجمة', TRANSLATE_ERRORS[result.error] ?? TRANSLATE_ERRORS.service)
  // The layout is copied with mergeType emptied, and the sources go along in an array of their
  // own.
  const pages = { ...layout, mergeType: '' as const, importedSources: [...readSources(ydoc)] }
  actions.openNewDocument('{0} (مترجم)', result.doc, pages, { carried: carriedIn(ydoc) })
}
