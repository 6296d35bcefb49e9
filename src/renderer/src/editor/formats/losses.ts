// What a file of each kind cannot keep of a document, named for the people who save it.
import { cleanDesign } from '../design'
import { cleanColumns, cleanLineNumbers } from '../pageLayout/model'
import { cleanCarriedPages, isUntouched } from '../pageLayout/model/carried'
import type { NodeJson } from '../schema/json'
import type { SaveInput } from './records'

/** The names of the nodes, marks and text effects in a document. */
type Kinds = ReadonlySet<string>
type Feature = (input: SaveInput, kinds: Kinds, extension: string) => boolean

const bandsOf = ({ layout }: SaveInput) =>
  [
    layout.header,
    layout.headerLeft,
    layout.headerRight,
    layout.footer,
    layout.footerLeft,
    layout.footerRight,
  ].some(Boolean) || layout.pageNumbers

const WORD_FILES = ['docx', 'dotx']
const RICH_FILES = ['odt', 'rtf']

/** Sections of an opened file that differ in their page setup keep it in a Word file, where nobody has set another. */
const losesSetups: Feature = (input, _kinds, extension) => {
  const pages = cleanCarriedPages(input.carried)
  if (!pages) return false
  return ['pgSz', 'pgMar', 'pgNumType'].some(element => {
    const setups = Object.values(pages.sections).map(({ setup }) =>
      JSON.stringify(setup.find(({ local }) => local === element)),
    )
    const isKept = WORD_FILES.includes(extension) && isUntouched(pages, input.layout, element)
    return new Set(setups).size > 1 && !isKept
  })
}

const hasHidden = ({ attrs, content = [] }: NodeJson): boolean =>
  Boolean(attrs?.hidden) || content.some(hasHidden)

/** A page of its own length has no places for pictures. */
const hasPlaced = ({ type, attrs, content = [] }: NodeJson): boolean =>
  (type === 'image' && typeof attrs?.posX === 'number') || content.some(hasPlaced)

/** Other word processors' files draw plain lines there. */
const hasArtBorder: Feature = ({ layout }) => Boolean(cleanDesign(layout).pageBorder?.art)

const hasBandPictures: Feature = ({ carried }) =>
  JSON.stringify(cleanCarriedPages(carried)?.shown ?? '').includes('"type":"image"')

/** By the Arabic name, which the interface translates. */
const FEATURES = {
  مرفق: (_input, kinds) => kinds.has('attachment'),
  تعليقات: ({ comments }) => Boolean(comments?.length),
  'تعقب التغييرات': (_input, kinds) =>
    ['insertion', 'deletion', 'formatChange'].some(kind => kinds.has(kind)),
  'كائنات مخفية': ({ doc }) => hasHidden(doc),
  أعمدة: ({ layout }, kinds) => cleanColumns(layout.columns).count > 1 || kinds.has('columnBreak'),
  'مربع نص': (_input, kinds) => kinds.has('textBox'),
  'علامة مائية': ({ layout }) => Boolean(cleanDesign(layout).watermark),
  'لون الصفحة': ({ layout }) => Boolean(layout.pageColor || cleanDesign(layout).pageFill),
  'حدود الصفحة': (input, _kinds, extension) =>
    RICH_FILES.includes(extension)
      ? hasArtBorder(input, _kinds, extension)
      : Boolean(cleanDesign(input.layout).pageBorder),
  'تأثيرات التعبئة': ({ layout }) => Boolean(cleanDesign(layout).pageFill),
  'أرقام الأسطر': ({ layout }) => cleanLineNumbers(layout.lineNumbers).mode !== 'none',
  'عناصر التحكم': (_input, kinds) => kinds.has('contentControl') || kinds.has('controlBlock'),
  توهج: (_input, kinds) => kinds.has('glow'),
  'الرأس والتذييل': bandsOf,
  'إعداد الصفحة لكل مقطع': losesSetups,
  'صور الرأس والتذييل': hasBandPictures,
  الصور: (_input, kinds) => kinds.has('image'),
  'التفاف النص': ({ doc }) => hasPlaced(doc),
} satisfies Record<string, Feature>

type FeatureName = keyof typeof FEATURES

const PLAIN: FeatureName[] = [
  'مرفق',
  'تعليقات',
  'تعقب التغييرات',
  'كائنات مخفية',
  'أعمدة',
  'مربع نص',
  'علامة مائية',
  'لون الصفحة',
  'حدود الصفحة',
  'إعداد الصفحة لكل مقطع',
  'أرقام الأسطر',
  'عناصر التحكم',
]

const RICH: FeatureName[] = [
  'مرفق',
  'تعقب التغييرات',
  'كائنات مخفية',
  'تأثيرات التعبئة',
  'حدود الصفحة',
  'إعداد الصفحة لكل مقطع',
  'صور الرأس والتذييل',
  'عناصر التحكم',
  'توهج',
]

const LOST: Record<string, readonly FeatureName[]> = {
  docx: ['مرفق', 'إعداد الصفحة لكل مقطع'],
  dotx: ['مرفق', 'إعداد الصفحة لكل مقطع'],
  odt: RICH,
  rtf: RICH,
  html: [
    ...PLAIN.filter(name => name !== 'مربع نص' && name !== 'لون الصفحة'),
    'تأثيرات التعبئة',
    'التفاف النص',
    'الرأس والتذييل',
  ],
  txt: [...PLAIN, 'الرأس والتذييل', 'الصور'],
}

/** The Arabic names of what the document holds and a file with that extension does not; `isOriginal` as in `Written`. */
export function lostIn(extension: string, input: SaveInput, isOriginal = false): string[] {
  const all = Object.hasOwn(LOST, extension) ? LOST[extension] : []
  const features = isOriginal ? all.filter(name => name !== 'إعداد الصفحة لكل مقطع') : all
  if (!features.length) return []
  const kinds = new Set<string>()
  const visit = ({ type, marks, content }: NodeJson) => {
    kinds.add(type)
    for (const { type, attrs } of marks ?? []) {
      kinds.add(type)
      if (attrs?.textEffect) kinds.add(attrs.textEffect)
    }
    content?.forEach(visit)
  }
  visit(input.doc)
  return features.filter(name => FEATURES[name](input, kinds, extension))
}
