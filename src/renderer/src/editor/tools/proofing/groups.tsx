// The Review tab's groups for proofing and for languages.

import { Btn, Group, Icon } from '../../../ui'
import type { EditorContext } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { PaneButton } from '../reviewPane/PaneButton'
import { translateDocument } from './translateDocument'

/**
 * Draws the two ribbon groups for checking the text and for its languages. Each menu's rows come
 * from a function handed to ActionMenu, and a row either opens a dialog or a pane through the
 * context's actions, or works on the proofing state itself. That state lives in the editor's
 * storage, so the group keeps no copy: rows write to it and then call refresh.
 */
export function ProofingGroup({ editor, actions }: EditorContext) {
  const { proofing } = editor.storage
  const spelling = () => [
    { label: 'تدقيق إملائي ونحوي (F7)', run: () => actions.openDialog('spelling') },
    {
      label: proofing.enabled ? 'إخفاء الأخطاء الإملائية' : 'إظهار الأخطاء الإملائية',
      run: () => {
        // The flag has to change before the refresh, which would otherwise start from the old
        // value.
        proofing.enabled = !proofing.enabled
        proofing.refresh()
      },
    },
    {
      label: 'إعادة تدقيق المستند',
      run: () => {
        // Emptied before the refresh, so that the new check starts with nothing ignored.
        proofing.ignored.clear()
        proofing.refresh()
        actions.toast('أُعيد تدقيق المستند')
      },
    },
  ]
  return (
    <Group title="تدقيق">
      <PaneButton actions={actions} pane="editor" icon="editor" label="المحرر" />
      <ActionMenu large icon="spelling" label="إملائي ونحوي" rows={spelling} />
      <PaneButton actions={actions} pane="thesaurus" icon="thesaurus" label="المرادفات" shortcut="Shift+F7" />
      <Btn
        large
        icon={<Icon name="word-count" />}
        label="عدد الكلمات"
        onClick={() => actions.openDialog('wordCount')}
      />
    </Group>
  )
}

export function LanguageGroup(context: EditorContext) {
  const { showPanel, openDialog, dialogs } = context.actions
  // The first row only shows a pane; the second needs the whole context, as it reads the editor
  // and opens a new document.
  const translations = () => [
    { label: 'ترجمة التحديد', run: () => showPanel('translate') },
    { label: 'ترجمة المستند', run: () => translateDocument(context) },
  ]
  const languages = () => [
    { label: 'تعيين لغة التدقيق…', run: () => openDialog('language') },
    {
      label: 'تفضيلات اللغة…',
      run: () =>
        dialogs.info(
          'تفضيلات اللغة',
          'لغة واجهة البرنامج العربية. القواميس المثبتة: العربية (Ayaspell) والإنجليزية الأمريكية، ويختار التدقيق بينهما حسب حروف كل كلمة.',
        ),
    },
  ]
  return (
    <Group title="اللغة">
      <ActionMenu large icon="translate" label="ترجمة" rows={translations} />
      <ActionMenu large icon="globe" label="اللغة" rows={languages} />
    </Group>
  )
}
