// What the writer does not know of slides and objects that it writes anew. It is named before a file loses it.
import { type Archive, openArchive, readRelationships } from '../../../../office'
import { EMPHASIS_PRESETS, ENTRANCE_PRESETS } from '../presets'

/** Those that the program does not have: it shows others in their place, and would write them. */
export const OTHER_EFFECTS = 'حركات لا توجد في هذا البرنامج'
const unknownEffect = (kinds: string, presets: Readonly<Record<string, readonly number[]>>) =>
  `<p:cTn\\b(?=[^>]*\\bpresetClass="(?:${kinds})")(?=[^>]*\\bpresetID="(?!(?:${Object.values(presets).flat().join('|')})")\\d)`

const NAMES: readonly [name: string, xml: RegExp][] = [
  ['نقاط تظهر واحدة بعد أخرى', /<p:txEl>/g],
  ['رسوم SmartArt', /<dgm:relIds\b/g],
  ['خطوط متقطعة', /<a:prstDash val="(?!solid)/g],
  ['تدرجات وزخارف', /<a:(?:gradFill|pattFill)\b/g],
  ['أشكال ثلاثية الأبعاد', /<a:(?:scene3d|sp3d)\b/g],
  [
    OTHER_EFFECTS,
    RegExp(`${unknownEffect('entr|exit', ENTRANCE_PRESETS)}|${unknownEffect('emph', EMPHASIS_PRESETS)}`, 'g'),
  ],
  ['وصلات بين الأشكال', /<a:(?:stCxn|endCxn)\b/g],
]
const COMMENTS = 'التعليقات'

export const lostIn = (before: string, after: string): string[] =>
  NAMES.filter(([, xml]) => (before.match(xml)?.length ?? 0) > (after.match(xml)?.length ?? 0)).map(
    ([name]) => name,
  )

const slidesIn = (file: Archive) => file.names.filter(name => /^ppt\/slides\/[^/]+\.xml$/.test(name))

/** Of all slides together: the whole file was written anew. */
export function lostSlides(file: Archive, bytes: Uint8Array): string[] {
  const textOf = (archive: Archive) => slidesIn(archive).map(archive.text).join('')
  const hasComments = slidesIn(file).some(name =>
    [...readRelationships(file, name).values()].some(({ kind }) => kind === 'comments'),
  )
  return [...(hasComments ? [COMMENTS] : []), ...lostIn(textOf(file), textOf(openArchive(bytes)))]
}
