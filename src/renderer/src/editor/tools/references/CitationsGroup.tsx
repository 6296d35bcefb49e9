// The group for citations, their sources and the bibliography.

import { useState } from 'react'
import { tr, trWith } from '../../../i18n'
import { Btn, ChoiceInput, Group, Icon, type MenuRow } from '../../../ui'
import type { EditorContext } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { edit } from '../../actions/edit'
import {
  CITATION_STYLES,
  type CitationSource,
  followSources,
  hasTable,
  newTableId,
  styleNamed,
  writeSource,
} from '../../references'
import { mainSide, ownWord } from '../../references/model/ownWords'
import { forbidsEdits } from '../../review'
import {
  citationToText,
  cite,
  editCitation,
  placeholder,
  selectedCitation,
  setCitationStyle,
} from './citations'
import { ManageSources } from './ManageSources'
import { SourceDialog } from './SourceDialog'
import { exportReferences, importReferences } from './sourceFiles'
import { insertRows, update } from './tables'
import { useSources } from './useSources'

/**
 * Draws the ribbon group from which sources are cited, managed, imported and exported, and from
 * which the bibliography is inserted. The sources live in the shared document and are followed by
 * useSources, while the style comes from the layout; the group itself only remembers which dialog
 * is open. Menu rows are made by functions, and their actions go to the helpers for citations,
 * tables and source files.
 */
const STYLES = CITATION_STYLES.map(({ id, label }) => ({ value: id, label }))
const TITLES = ['المراجع', 'الأعمال المذكورة', 'قائمة المراجع'] as const

interface SourceRowsProps {
  sources: readonly CitationSource[]
  onPick: (tag: string) => void
}

/**
 * A source without a surname for its first author is shown by its tag, and the year is added in
 * brackets only if there is one.
 */
function SourceRows({ sources, onPick }: SourceRowsProps) {
  return (
    <div className="source-menu" translate="no">
      {sources.map(({ tag, authors, title, year }) => (
        <button
          key={tag}
          type="button"
          className="menu-item"
          aria-label={trWith('استشهاد {0}', tag)}
          data-ar={`استشهاد ${tag}`}
          onClick={() => onPick(tag)}
        >
          <span className="two-lines">
            <b dir="auto">{authors[0]?.last || tag}</b>
            <small dir="auto">{year ? `${title} (${year})` : title}</small>
          </span>
        </button>
      ))}
    </div>
  )
}

/**
 * The rows show the titles as listed in TITLES, but what is inserted has passed through ownWord
 * with the document's main side, so the two may differ.
 */
function bibliographyMenu(context: EditorContext): MenuRow[] {
  const side = mainSide(context.editor.state.doc)
  // Returns the handler rather than running it. The id is thus made at the click, and each
  // inserted bibliography gets one of its own. An empty title serves the row without a heading.
  const insertBibliography = (title: string) => () =>
    insertRows(context, { kind: 'bibliography', id: newTableId(), title })
  return [
    ...TITLES.map(label => ({ label, run: insertBibliography(ownWord(label, side)) })),
    { label: 'إدراج قائمة المراجع بلا عنوان', run: insertBibliography('') },
    'line',
    {
      label: 'تحديث قائمة المراجع',
      disabled: !hasTable(context.editor, 'bibliography'),
      run: () => update(context, 'bibliography', 'تم تحديث قائمة المراجع'),
    },
  ]
}

/**
 * Both dialogs share one state, so they can't be open together, and closing either sets it back to
 * null.
 */
export function CitationsGroup(context: EditorContext) {
  const { editor, actions } = context
  const sources = useSources(actions.ydoc)
  const [dialog, setDialog] = useState<'source' | 'manage' | null>(null)
  const closeDialog = () => setDialog(null)
  const { citationStyle } = actions.layout

  // Rows that don't apply are false. The length is compared with 0 for that reason: the bare
  // number would put a 0 among the rows. The two rows for changing a citation depend on whether
  // one is selected when the rows are built.
  const citeMenu = (close: () => void): MenuRow[] => {
    const isOnCitation = !!selectedCitation(editor)
    // The sources are a node of their own rather than plain rows, so picking one has to close the
    // menu itself, before the citation is inserted.
    const pick = (tag: string) => {
      close()
      cite(editor, tag)
    }
    return [
      sources.length > 0 && { node: <SourceRows sources={sources} onPick={pick} /> },
      sources.length > 0 && 'line',
      isOnCitation && { label: 'تعديل الاستشهاد…', run: () => editCitation(context) },
      isOnCitation && { label: 'تحويل إلى نص ثابت', run: () => citationToText(editor) },
      { label: 'إضافة مصدر جديد…', run: () => setDialog('source') },
      { label: 'إضافة عنصر نائب جديد…', run: () => placeholder(context) },
    ]
  }
  // The document's own sources are the provider that is ticked, and choosing that row merely
  // closes the menu. Importing is barred where the protection forbids edits; exporting only needs
  // a source to write.
  const providerMenu = (close: () => void): MenuRow[] => [
    { label: 'Quorvel (مصادر المستند)', checked: true, run: close },
    {
      label: 'استيراد من Zotero أو Mendeley أو EndNote (ملف BibTeX أو RIS)…',
      disabled: forbidsEdits(actions.layout.protection.mode),
      // The import is awaited first, so that followSources works from the sources as they are
      // afterwards. It runs inside edit, as it acts on the editor's text.
      run: async () => {
        await importReferences(actions)
        edit(editor, () => followSources(editor))
      },
    },
    {
      label: 'تصدير المصادر إلى ملف BibTeX…',
      disabled: !sources.length,
      run: () => exportReferences(actions),
    },
  ]
  // The source is written before it is cited, since the citation knows it only by its tag.
  const addAndCite = (source: CitationSource) => {
    closeDialog()
    writeSource(actions.ydoc, source)
    cite(editor, source.tag)
  }

  return (
    <Group title="الاستشهادات والمراجع">
      <ActionMenu large icon="citation" label="إدراج استشهاد" rows={citeMenu} />
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="book" />}
          label="إدارة المصادر"
          onClick={() => setDialog('manage')}
        />
        <div className="citation-style">
          <span>{tr('النمط:')}</span>
          <ChoiceInput
            label="نمط الاستشهاد"
            options={STYLES}
            value={styleNamed(citationStyle)}
            onChange={style => setCitationStyle(context, style)}
          />
        </div>
        <ActionMenu icon="bibliography" label="قائمة المراجع" rows={() => bibliographyMenu(context)} />
      </div>
      <ActionMenu large icon="import" label="تغيير المزوّد" rows={providerMenu} />
      {dialog === 'manage' && <ManageSources {...context} onClose={closeDialog} />}
      {dialog === 'source' && (
        <SourceDialog taken={sources.map(({ tag }) => tag)} onDone={addAndCite} onClose={closeDialog} />
      )}
    </Group>
  )
}
