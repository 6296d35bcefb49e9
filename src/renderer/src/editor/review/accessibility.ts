// What makes a document hard to read for some people, as far as the document alone tells.
import type { Node as PmNode } from '@tiptap/pm/model'
import { cached } from '../../../../common/cached'
import { tr } from '../../i18n'
import { contrast } from '../../themes'
import { hasHeaderRow, readBlockRevision } from '../schema'
import { walkBlock } from './byBlock'

/**
 * Collects accessibility findings in two passes. The first reads each top-level block by itself
 * and yields signs, which are kept by block. The second walks the signs in document order and
 * judges what depends on more than one block, namely heading order, or on the page colour, namely
 * contrast. The findings are then grouped by level.
 */
const RULES = {
  title: { level: 'tip', title: 'المستند بلا عنوان', detail: 'أعطِ المستند عنوانًا ليعرف قارئ الشاشة ما هو.' },
  alt: {
    level: 'error',
    title: 'صورة بلا نص بديل',
    detail: 'أضف وصفًا للصورة ليقرأه قارئ الشاشة.',
    fix: 'alt',
  },
  inline: {
    level: 'warning',
    title: 'صورة ليست ضمن النص',
    detail: 'قد يصعب على قارئ الشاشة الوصول إلى صورة عائمة. اجعلها ضمن النص إن أمكن.',
  },
  'table-header': {
    level: 'error',
    title: 'جدول بلا صف عناوين',
    detail: 'اجعل الصف الأول صف عناوين ليعرف القارئ معنى كل عمود.',
  },
  'table-merged': {
    level: 'warning',
    title: 'خلايا مدمجة في جدول',
    detail: 'الخلايا المدمجة تربك التنقل بقارئ الشاشة. جرّب تبسيط الجدول.',
  },
  'heading-empty': { level: 'warning', title: 'عنوان فارغ', detail: 'احذف العنوان الفارغ أو اكتب فيه.' },
  'link-text': {
    level: 'tip',
    title: 'نص الرابط غير واضح',
    detail: 'اكتب للرابط نصًا يصف وجهته بدل عرض العنوان نفسه.',
  },
  'blank-chars': {
    level: 'tip',
    title: 'مسافات متكررة',
    detail: 'استخدم المسافات البادئة والجداول بدل تكرار المسافات.',
  },
} as const

export const LEVELS = ['error', 'warning', 'tip'] as const

export interface AccessibilityFinding {
  level: (typeof LEVELS)[number]
  rule: keyof typeof RULES | 'heading-order' | 'contrast'
  title: string
  detail: string
  /**
   * Counted from the start of the whole document, unlike the position in a sign, which counts from
   * its block.
   */
  pos: number
  fix?: 'alt'
}

const UNTITLED = 'مستند بدون عنوان'
const LEAST_CONTRAST = 4.5

/** What a block shows by itself, and what is judged against the headings before it or the page's colour. */
type Sign = { pos: number } & (
  | { rule: keyof typeof RULES }
  | { heading: number }
  | { color: string; highlight: string | null }
)

/**
 * Gives the digits without "#", with short forms doubled: "#1af" becomes "11aaff". Anything but
 * three or six hex digits gives undefined.
 */
function sixDigits(color: string): string | undefined {
  const digits = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(color)?.[1]
  return digits?.length === 3 ? digits.replace(/./g, '$&$&') : digits
}

/** A colour that cannot be read is no finding. */
function legibility(ink: string, ground: string): number {
  const [a, b] = [sixDigits(ink), sixDigits(ground)]
  // 21 is the highest ratio there can be, black on white, so an unreadable colour stays above the
  // limit.
  return a && b ? contrast(a, b) : 21
}

function colorOf(node: PmNode, mark: string): string | null {
  const color = String(node.marks.find(({ type }) => type.name === mark)?.attrs.color ?? '')
  if (color.startsWith('#')) return color
  // Alpha is ignored: "rgba(255, 0, 10, 0.5)" becomes "#ff000a". A channel above 255 makes too
  // many digits, which sixDigits then refuses.
  const channels = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)\s*[,)]/i.exec(color)?.slice(1)
  return channels ? `#${channels.map(n => Number(n).toString(16).padStart(2, '0')).join('')}` : null
}

/**
 * Must depend on the block alone, because the result is reused. Positions within the block let it
 * hold when text before the block grows or shrinks.
 */
const signsIn = cached((block: PmNode) => {
  const signs: Sign[] = []
  walkBlock(block, (node, pos) => {
    const { type, attrs, text } = node
    // A block marked as deleted is skipped with all that it holds.
    if (readBlockRevision(attrs.trackBlock)?.kind === 'del') return false
    const note = (rule: keyof typeof RULES, holds: unknown) => holds && signs.push({ pos, rule })
    if (type.name === 'image') {
      note('alt', !String(attrs.alt ?? '').trim())
      note(
        'inline',
        (attrs.wrapType && attrs.wrapType !== 'inline') || ['left', 'right'].includes(attrs.wrap),
      )
    } else if (type.name === 'table') {
      const isMerged = (cell: PmNode) => cell.attrs.colspan > 1 || cell.attrs.rowspan > 1
      // Either header cells or a first row set to repeat is enough.
      note('table-header', !hasHeaderRow(node) && !node.firstChild?.attrs.repeatHeader)
      note(
        'table-merged',
        node.children.some(row => row.children.some(isMerged)),
      )
    } else if (type.name === 'heading') {
      note('heading-empty', !node.textContent.trim())
      // Recorded for an empty heading too, so it still counts in the order of levels.
      signs.push({ pos, heading: attrs.level })
    } else if (text) {
      const color = colorOf(node, 'textStyle')
      // Text without a readable colour of its own gives no sign, so its contrast is not judged,
      // even on a highlight.
      if (color) signs.push({ pos, color, highlight: colorOf(node, 'highlight') })
      note('link-text', node.marks.some(mark => mark.type.name === 'link') && /^\s*https?:\/\//i.test(text))
      // Looks within one run of text: blanks split between differently marked runs are not added
      // up.
      note('blank-chars', / {4}|\t{3}/.test(text))
    }
  })
  return signs
})

const skippedLevel = (before: number, level: number, pos: number): AccessibilityFinding => ({
  level: 'tip',
  rule: 'heading-order',
  title: `قفز من عنوان ${before} إلى عنوان ${level}`,
  detail: 'رتّب مستويات العناوين بلا قفز، فهي خريطة المستند لمن لا يراه.',
  pos,
})

const faintText = (ratio: number, pos: number): AccessibilityFinding => ({
  level: 'warning',
  rule: 'contrast',
  title: 'نص صعب القراءة',
  detail: `تباين اللون ${ratio.toFixed(1)}:1 أقل من 4.5:1 المطلوبة.`,
  pos,
})

/** Errors, then warnings, then tips, each in the order of the text. */
export function checkAccessibility(doc: PmNode, title: string, pageColor: string): AccessibilityFinding[] {
  const found: AccessibilityFinding[] = []
  // The placeholder title counts as none, in its source wording and as translated.
  if (['', UNTITLED, tr(UNTITLED)].includes(title.trim()))
    found.push({ ...RULES.title, rule: 'title', pos: 0 })
  const ratios = new Map<string, number>()
  // Zero means no heading so far, so the first one may have any level.
  let level = 0
  doc.forEach((block, start) => {
    for (const sign of signsIn(block)) {
      const pos = start + sign.pos
      if ('rule' in sign) found.push({ ...RULES[sign.rule], rule: sign.rule, pos })
      else if ('heading' in sign) {
        // From 1 to 3 is a skip, since 3 > 1 + 1; going back up from 3 to 1 is not. The level
        // moves on after a skip, so 1, 3, 4 is reported once.
        if (level && sign.heading > level + 1) found.push(skippedLevel(level, sign.heading, pos))
        level = sign.heading
      } else {
        // The nearest ground wins: highlight, then page colour, then white.
        const ground = sign.highlight ?? (pageColor || '#ffffff')
        // Each pair of colours is worked out once per check, however many runs share it.
        const ratio = ratios.get(sign.color + ground) ?? legibility(sign.color, ground)
        ratios.set(sign.color + ground, ratio)
        if (ratio < LEAST_CONTRAST) found.push(faintText(ratio, pos))
      }
    }
  })
  // Filtering level by level keeps the order of the text within each.
  return LEVELS.flatMap(level => found.filter(finding => finding.level === level))
}
