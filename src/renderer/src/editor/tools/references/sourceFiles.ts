// Sources from and to the files of reference managers: BibTeX and RIS.

import type * as Y from 'yjs'
import { bridge } from '../../../../../bridge'
import { isolate, tr, trAs, trWith } from '../../../i18n'
import type { EditorActions } from '../../actions'
import { makeTag, parseBibTeX, parseRis, readSources, writeBibTeX, writeSource } from '../../references'

/** Answers how many the text holds. None takes the place of a source that is there. */
export function importSources(ydoc: Y.Doc, fileName: string, text: string): number {
  const isRis = /\.ris$/i.test(fileName) || /^TY\s\s-/m.test(text)
  const sources = isRis ? parseRis(text) : parseBibTeX(text)
  const taken = new Set(readSources(ydoc).map(({ tag }) => tag))
  ydoc.transact(() => {
    for (const source of sources) {
      const tag = taken.has(source.tag) ? makeTag(source, taken) : source.tag
      taken.add(tag)
      writeSource(ydoc, { ...source, tag })
    }
  })
  return sources.length
}

export async function importReferences({ ydoc, dialogs, toast }: EditorActions): Promise<void> {
  const filter = { name: tr('مراجع Zotero وMendeley وEndNote'), extensions: ['bib', 'ris', 'txt'] }
  const file = await bridge?.openFile([filter]).catch(error => {
    console.error('[sources]', error)
    toast('تعذّر قراءة الملف')
  })
  if (!file) return
  const count = importSources(ydoc, file.name, new TextDecoder().decode(file.data))
  if (count) return toast(`تم استيراد ${count} مرجع`)
  const message = trWith('لم نجد مراجع في "{0}". نقرأ صيغتي BibTeX وRIS.', isolate(file.name))
  await dialogs.info('لم نجد مراجع', message)
}

export async function exportReferences({ ydoc, dialogs, toast }: EditorActions): Promise<void> {
  const name = trAs('مراجع.bib', 'references.bib')
  const path = await bridge?.chooseSavePath(name, [{ name: 'BibTeX', extensions: ['bib'] }])
  if (!path) return
  try {
    await bridge?.writeSavedFile(path, new TextEncoder().encode(writeBibTeX(readSources(ydoc))))
    toast('تم حفظ المراجع')
  } catch (error) {
    console.error('[sources]', error)
    await dialogs.info('تعذّر الحفظ', 'لم يُكتب ملف المراجع. المصادر باقية في المستند؛ جرّب مجلدًا آخر.')
  }
}
