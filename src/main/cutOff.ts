// After a crash or a power cut in the middle of a write, where the file could not be mended: whoever starts the program is told
// where its old content is.
import { basename } from 'node:path'
import type { Host } from './host'
import { tr } from './i18n'

const HALF = 'انقطعت كتابة "{0}"، فقد يكون الملف تالفًا الآن. محتواه السابق محفوظ في {1}.'

export async function tellCutOff({ dialogs, windows }: Host, path: string, kept: string): Promise<void> {
  await dialogs(windows.main).message({
    kind: 'error',
    title: tr('تعذّر الحفظ'),
    text: tr(HALF).replace('{0}', basename(path)).replace('{1}', kept),
    buttons: [tr('حسنًا')],
    cancel: 0,
  })
}
