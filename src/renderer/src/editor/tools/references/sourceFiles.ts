// Sources from and to the files of reference managers: BibTeX and RIS.

import type * as Y from 'yjs'
import { bridge } from '../../../../../bridge'
import { isolate, tr, trAs, trWith } from '../../../i18n'
import type { EditorActions } from '../../actions'
import {
  type CitationSource,
  makeTag,
  parseBibTeX,
  parseRis,
  readSources,
  writeBibTeX,
  writeSource,
} from '../../references'
import { SETTINGS_ORIGIN } from '../../undo/history'

/**
 * Answers how many the text holds, and how many of them took the place of a source that was there. In BibTeX the same
 * key is the same source; RIS has no keys, so that the title decides.
 */
export function importSources(
  ydoc: Y.Doc,
  fileName: string,
  text: string,
): { count: number; replaced: number } {
  // A `.ris` extension settles it, and so does a line that begins with `TY`, two blanks and a
  // hyphen, so RIS records in a `.txt` file are recognised too. Whatever matches neither test is
  // parsed as BibTeX.
  const isRis = /\.ris$/i.test(fileName) || /^TY\s\s-/m.test(text)
  const sources = isRis ? parseRis(text) : parseBibTeX(text)
  // Read once, before anything is written: entries of the file are matched with what the document
  // held earlier, not with one another.
  const present = readSources(ydoc)
  const taken = new Set(present.map(({ tag }) => tag))
  const replaced = new Set<string>()
  ydoc.transact(() => {
    for (const source of sources) {
      // A source can be replaced once per import, so a second match does not overwrite the first.
      // An untitled RIS record matches nothing, otherwise all untitled ones would count as the
      // same.
      const isSame = ({ tag, title }: CitationSource) =>
        !replaced.has(tag) && (isRis ? title && title === source.title : tag === source.tag)
      const same = present.find(isSame)
      if (same) replaced.add(same.tag)
      // A match keeps the document's tag, so whatever refers to that tag still finds it. Without a
      // match the entry's own tag is used unless taken. If the document holds `a` and a BibTeX
      // file has `a` twice, the first replaces it and the second gets a tag from `makeTag`.
      const tag = same?.tag ?? (taken.has(source.tag) ? makeTag(source, taken) : source.tag)
      taken.add(tag)
      writeSource(ydoc, { ...source, tag })
    }
  }, SETTINGS_ORIGIN)
  return { count: sources.length, replaced: replaced.size }
}

export async function importReferences({ ydoc, dialogs, toast }: EditorActions): Promise<void> {
  const filter = { name: tr('مراجع Zotero وMendeley وEndNote'), extensions: ['bib', 'ris', 'txt'] }
  const file = await bridge?.openDataFile([filter]).catch(error => {
    console.error('[sources]', error)
    toast('تعذّر قراءة الملف')
  })
  if (!file) return
  // `TextDecoder` reads UTF-8 by default and puts replacement characters for malformed bytes
  // instead of throwing, so a file in another encoding still reaches the parser.
  const { count, replaced } = importSources(ydoc, file.name, new TextDecoder().decode(file.data))
  if (replaced) return toast(trWith('تم استيراد {0} مرجع. عدد ما حلّ محل مرجع سابق: {1}', count, replaced))
  if (count) return toast(trWith('تم استيراد {0} مرجع', count))
  const message = trWith('لم نجد مراجع في "{0}". نقرأ صيغتي BibTeX وRIS.', isolate(file.name))
  await dialogs.info('لم نجد مراجع', message)
}

export async function exportReferences({ ydoc, dialogs, toast }: EditorActions): Promise<void> {
  const name = trAs('مراجع.bib', 'references.bib')
  const path = await bridge?.chooseSavePath(name, [{ name: 'BibTeX', extensions: ['bib'] }])
  if (!path) return
  try {
    // The sources are read only after a path was chosen, so the file has what the document holds
    // at that moment.
    await bridge?.writeSavedFile(path, new TextEncoder().encode(writeBibTeX(readSources(ydoc))))
    toast('تم حفظ المراجع')
  } catch (error) {
    console.error('[sources]', error)
    await dialogs.info('تعذّر الحفظ', 'لم يُكتب ملف المراجع. المصادر باقية في المستند؛ جرّب مجلدًا آخر.')
  }
}
