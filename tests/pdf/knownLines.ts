// What everyday documents hold, as several programs print it, and what the editor reads of it.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { FONT_SETTINGS } from '../../src/main/fonts/index'
import type { PageContent } from '../../src/renderer/src/pdf/model/analysis'
import { run } from '../outside'
import type { PdfBench } from './bench'

/**
 * The first six are set once more in bold on the third sheet, so their order here decides what
 * that sheet holds.
 */
const ARABIC = [
  'المبلغ 1,250 دينار بتاريخ 2024/05/17 عبر Pay Net Online فقط.',
  'هاتف المكتب: +962 6 555 1234 أو 079-5551234',
  'الدفعة (الأولى) من العقد [رقم 7] «نهائية»',
  'شكرًا جزيلًا، تمّ الدفع أولاً وكاملاً مُسبقًا',
  'خصم 15% على الفاتورة و٢٥٪ للطلاب',
  'السلام على الأهل والآمال لا غير بالإجماع',
  'البريد الإلكتروني:',
  'ص.ب. 1187 عمّان 11118 الأردن',
  'د. أحمد سالم / م. ليلى حداد',
  'د\\ أحمد، ذكر\\أنثى، و\\أو',
  'نستخدم Microsoft Excel.',
  'هل لديكم Windows 10؟',
  'اشترينا 16 GB من الذاكرة و512 GB للقرص.',
  'رقم الهوية: ٩٨٧٦٥٤٣٢١٠',
  'التاريخ: ١٢/٠٣/٢٠٢٥ الساعة ٩:٣٠ صباحًا',
  'السعر: 12.500 د.أ. للقطعة',
  'المجموع: 3,450.75 ر.س أو $25.99',
  'القياس 4.80 × 3.20 م والحرارة -5',
  '2) كشف العلامات (الأصل + نسخة)',
  'أ- تقديم الطلب قبل 30/6/2025.',
  '• صورة شخصية عدد 2',
  'الموقع www.example.com/ar أو info@example.com.',
  'قال: "نعم"، ثم خرج! لماذا؟ لأنّه تأخّر...',
  'عدد الطلاب: 25 (ذكور 12، إناث 13)',
]
const LATIN = [
  'The amount of $1,250.00 is due on 17/05/2024 (see p. 4).',
  '1. Office files, offers and first-class fittings',
  'Our partner is شركة النور (Al Noor Ltd).',
  'The titles «كتاب» and «قلم» are old.',
  'Name (الاسم):',
]
/**
 * Lines set against the direction of their script: the Arabic ones go into left-to-right
 * paragraphs on the second sheet, the Latin ones into right-to-left paragraphs on the third.
 */
const [ARABIC_FROM_LEFT, LATIN_FROM_RIGHT] = [
  [
    'نستخدم Excel هنا.',
    'السلام عليكم ورحمة الله وبركاته.',
    'الاسم: سارة خالد',
    'المبلغ 1,250 دينار',
    'برنامج Excel: متصل',
  ],
  ['Al Noor Trading Company', 'Excel 2019', 'Pay within 30 days'],
]
/**
 * The tags go into the HTML but are cut from the expected lines: the first is to read as "Total:
 * 25 دينار".
 */
const MARKED_UP = [
  'Total: <b>25</b> دينار',
  '<span style="letter-spacing: -0.053em">Report (2024), Formula F1 from $29</span>',
]
/**
 * Each cell is expected as a line of its own, not each row.
 */
const ROWS = [
  ['الصنف', 'العدد', 'السعر (د.أ)'],
  ['شاشة LG 24', '2', '89.90'],
  ['المجموع', '17', '٣٤٥٫٧٥'],
]
const JUSTIFIED =
  'يلتزم الطرف الأول بتسليم جميع المواد خلال 30 يومًا من تاريخ توقيع العقد، وفي حال التأخير يدفع غرامة مقدارها 2% من القيمة عن كل أسبوع، على أن لا تتجاوز قيمتها نصف المجموع الكلي للعقد المبرم بين الطرفين.'

/** Some draw dots and marks apart from their letters, and Arimo leaves Arabic to another font. */
export const FACES = ['Vazirmatn', 'Amiri', 'Scheherazade New', 'DejaVu Sans', 'Arimo']

interface Sheet {
  html: string
  lines: readonly string[]
}

/**
 * `style` comes last, so that a `text-align` in it wins over the one chosen from `dir`; the
 * justified paragraph needs this.
 */
const paragraph = (dir: 'ltr' | 'rtl', html: string, style = '') =>
  `<p dir="${dir}" style="text-align: ${dir === 'rtl' ? 'right' : 'left'}; ${style}">${html}</p>`

/**
 * Each sheet has to fit on one page in each face, or the page count in `readKnownLines` no longer
 * matches.
 */
const SHEETS: readonly Sheet[] = [
  { lines: ARABIC, html: ARABIC.map(line => paragraph('rtl', line)).join('') },
  {
    lines: [...LATIN, ...MARKED_UP.map(html => html.replace(/<[^>]*>/g, '')), ...ARABIC_FROM_LEFT],
    html: [...LATIN, ...MARKED_UP, ...ARABIC_FROM_LEFT].map(line => paragraph('ltr', line)).join(''),
  },
  {
    lines: [...ARABIC.slice(0, 6), ...LATIN_FROM_RIGHT, ...ROWS.flat()],
    html: `${ARABIC.slice(0, 6)
      .map(line => paragraph('rtl', line, 'font-weight: bold'))
      .join('')}${LATIN_FROM_RIGHT.map(line => paragraph('rtl', line)).join('')}
      <table dir="rtl" border="1" cellspacing="0" cellpadding="2" width="80%">${ROWS.map(
        cells => `<tr>${cells.map(cell => `<td>${paragraph('rtl', cell)}</td>`).join('')}</tr>`,
      ).join('')}</table>`,
  },
  { lines: [JUSTIFIED], html: paragraph('rtl', JUSTIFIED, 'text-align: justify') },
]

/**
 * All sheets of one face come before those of the next. With four sheets a face, page index 4 is
 * the first sheet in Amiri.
 */
const PAGES = FACES.flatMap(face => SHEETS.map(sheet => ({ face, ...sheet })))

/** Away from the edges, where readers of letters over their ink may lose some. Each paragraph names its face, and the first one the break: other programs know no styles around them. */
const HTML = `<!doctype html><html lang="ar"><meta charset="utf-8"><style>p { margin: 0 30pt; font-size: 9pt }</style>${PAGES.map(
  ({ face, html }, page) =>
    html
      .replaceAll('style="', `style="font-family: '${face}'; `)
      .replace('style="', `style="padding-top: 24pt; ${page ? 'page-break-before: always; ' : ''}`),
).join('')}`

/** Each writes a file into the folder and answers its path. */
export const PRINTERS = {
  async 'this program'({ folder, print }: PdfBench) {
    const path = join(folder, 'own.pdf')
    // A4, in points.
    await print(HTML, path, 595, 842)
    return path
  },
  async LibreOffice({ folder }: PdfBench) {
    const source = join(folder, 'office.html')
    writeFileSync(source, HTML)
    // A profile inside the folder keeps this run apart from a LibreOffice that is already open
    // with the user's own profile.
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, 'office'))}`
    await run('soffice', [profile, '--headless', '--convert-to', 'pdf', '--outdir', folder, source], {
      env: { ...process.env, FONTCONFIG_FILE: FONT_SETTINGS },
    })
    // The converter names its output after the source: office.html becomes office.pdf.
    return join(folder, 'office.pdf')
  },
}

/** As a document viewer prints a file to another. */
export async function printedAnew(path: string): Promise<string> {
  // own.pdf becomes own-anew.pdf. The path has to contain ".pdf": otherwise the source and the
  // copy would be the same file.
  const copy = path.replace('.pdf', '-anew.pdf')
  await run('pdftocairo', ['-pdf', path, copy])
  return copy
}

interface Reading {
  face: string
  text: string
}

/**
 * Blanks and order do not count: "12 ab" and "ab12" both give "12ab". So a line that is offered
 * with its words in the wrong order is misread, but not refused.
 */
const signsIn = (text: string) => [...text.replace(/\s/g, '')].sort().join('')
/**
 * A no-break space counts as a blank, and the invisible left-to-right mark is dropped; neither is
 * a difference a reader could see.
 */
const plain = (text: string) => text.replaceAll('\u00a0', ' ').replaceAll('\u200e', '')

/** The lines that are not offered, and those that read otherwise than they were typed. */
export async function readKnownLines({ open, call }: PdfBench, path: string) {
  const { pages } = await open(path)
  // The page index alone picks the face and the expected lines, so one page too many would shift
  // all that follow it.
  if (pages !== PAGES.length) throw new Error(`${pages} pages instead of ${PAGES.length}`)
  const refused: Reading[] = []
  const misread: Reading[] = []
  for (const [page, { face, lines }] of PAGES.entries()) {
    const { texts } = await call<PageContent>('content', page)
    const read = texts.map(({ text }) => plain(text))
    // The justified paragraph is broken into lines wherever the face makes it break, so a piece of
    // it is enough. Other lines have to match whole.
    const isTyped = (text: string) =>
      lines.some(line => (line === JUSTIFIED ? line.includes(text) : line === text))
    for (const text of read) if (!isTyped(text)) misread.push({ face, text })
    const found = new Set(read.map(signsIn))
    // A line that is read with a letter missing lands in both lists: its reading in `misread`, its
    // typed text here. The justified paragraph is left out because it is offered in pieces, not as
    // one text.
    for (const text of lines)
      if (text !== JUSTIFIED && !found.has(signsIn(text))) refused.push({ face, text })
  }
  return { refused, misread }
}
