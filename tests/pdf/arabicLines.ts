// Ordinary Arabic lines in every bundled face, as two programs print them.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import { FONT_SETTINGS } from '../../src/main/fonts/index'
import { run } from '../outside'

/** Each with the word that is changed in it. */
export const LINES = [
  ['المبلغ 1,250 دينار بتاريخ 2024/05/17 عبر Pay Net Online فقط.', 'دينار'],
  ['هاتف المكتب: +962 6 555 1234 أو 079-5551234', 'المكتب'],
  ['راسلنا على info@example.com قبل الموعد.', 'الموعد'],
  ['الدفعة (الأولى) من العقد [رقم 7] «نهائية»', 'العقد'],
  ['شكرًا جزيلًا، تمّ الدفع مُسبقًا', 'الدفع'],
  ['خصم 15% على الفاتورة و٢٥٪ للطلاب', 'الفاتورة'],
  ['السلام على الأهل والآمال لا غير بالإجماع', 'غير'],
  ['شركة النور (Al Noor Ltd) في عمّان', 'النور'],
] as const

/**
 * The names go into CSS as they stand. A face's place in the list handed to html decides its page
 * break: the first has none, and each later one breaks before its first line.
 */
export const FACES = [
  'Vazirmatn',
  'Noto Naskh Arabic',
  'Amiri',
  'Scheherazade New',
  'Markazi Text',
  'DejaVu Sans',
  'Aref Ruqaa',
]

/** A page for each face. */
const html = (faces: readonly string[]) =>
  `<!doctype html><html lang="ar"><meta charset="utf-8">${faces
    .flatMap((face, page) =>
      LINES.map(([line], i) => {
        const style = `font-family: '${face}'; font-size: 12pt; ${page && !i ? 'page-break-before: always' : ''}`
        return `<p dir="rtl" style="${style}">${line}</p>`
      }),
    )
    .join('')}`

/** Each writes a file into the folder and answers its path. */
export const PRINTERS = {
  async Chromium(faces: readonly string[], folder: string, page: Page) {
    const path = join(folder, 'chromium.pdf')
    // The callback runs in the browser and sees nothing of this module, so the markup goes in as
    // an argument. The bytes come back spread into a plain array of numbers.
    const bytes = await page.evaluate(
      async source => [...(await globalThis.quorvel!.renderPdfOverlay(source, 420, 480))],
      html(faces),
    )
    writeFileSync(path, Uint8Array.from(bytes))
    return path
  },
  async LibreOffice(faces: readonly string[], folder: string) {
    const source = join(folder, 'office.html')
    // soffice names its output after the source, so office.html becomes the office.pdf answered
    // below.
    writeFileSync(source, html(faces))
    // A profile of its own keeps this run from being handed to an office that is already open.
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'office'))}`
    // The given env replaces the inherited one, so process.env is spread in first.
    await run('soffice', [profile, '--headless', '--convert-to', 'pdf', '--outdir', folder, source], {
      env: { ...process.env, FONTCONFIG_FILE: FONT_SETTINGS },
    })
    return join(folder, 'office.pdf')
  },
}
