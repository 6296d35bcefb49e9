// After a crash or a power cut in the middle of a write: whoever starts the program again is told which file may have half
// of it, and gets the old one back at a press.
import { stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { cutOffWrites, undoCutOff } from './files'
import type { Host } from './host'
import { tr } from './i18n'

const HALF = 'انقطعت كتابة "{0}"، فقد يكون الملف تالفًا الآن. محتواه السابق محفوظ في {1}.'

export async function tellCutOff({ dialogs, windows }: Host): Promise<void> {
  for (const write of await cutOffWrites()) {
    const ask = () =>
      dialogs(windows.main).message({
        kind: 'error',
        title: tr('تعذّر الحفظ'),
        text: tr(HALF).replace('{0}', basename(write.path)).replace('{1}', write.kept),
        buttons: [tr('استعادة'), tr('لاحقًا')],
        cancel: 1,
      })
    const tryAgain = (error: unknown) => {
      console.error('[cut off]', error)
      return true
    }
    // A share that is away is asked about when it is back. While the file cannot be written, the question comes back.
    const isThere = () => stat(write.path).catch(() => null)
    while ((await isThere()) && (await ask()) === 0) if (!(await undoCutOff(write).catch(tryAgain))) break
  }
}
