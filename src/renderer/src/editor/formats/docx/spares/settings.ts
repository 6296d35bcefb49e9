// What LibreOffice drops of the settings of a whole file: the password of a protected one, what letters are merged for, and how
// its pages are filled and framed.
import {
  attribute,
  childNamed,
  elementsIn,
  elementXml,
  escapeXml,
  tag,
  type XmlElement,
} from '../../../../office'

const isDrawn = (element: XmlElement): boolean =>
  Object.keys(element.attributes).some(name => name.startsWith('r:')) || elementsIn(element).some(isDrawn)

const USUAL_BORDERS = /^(none|single|dotted|dashed|dotDash|double|triple|\w*(thick|thin)\w*|wave)$/i
const hasArt = (borders: XmlElement) =>
  elementsIn(borders).some(side => !USUAL_BORDERS.test(attribute(side, 'val')))

const sectionsIn = (element: XmlElement): XmlElement[] =>
  elementsIn(element).flatMap(one =>
    one.local === 'sectPr' ? [one] : /^(sectPrChange|r)$/.test(one.local) ? [] : sectionsIn(one),
  )

/** For the part of the spares. */
export function settingsXml(document: XmlElement, settings: XmlElement | undefined): string {
  const background = childNamed(document, 'background')
  const borders = childNamed(sectionsIn(document)[0] ?? document, 'pgBorders')
  const lost = [
    ...elementsIn(settings ?? document).filter(one => isLost(one)),
    ...(background?.children.length && !isDrawn(background) ? [background] : []),
    ...(borders && hasArt(borders) ? [borders] : []),
  ]
  return lost.map(one => tag('setting', {}, escapeXml(elementXml(one)))).join('')
}

const isLost = (one: XmlElement): boolean =>
  ['mailMerge', 'consecutiveHyphenLimit'].includes(one.local) ||
  (one.local === 'documentProtection' && attribute(one, 'hashValue') !== '')

/** In the place of what the file has for it; `behind` names the elements that it stands after. */
function put(holder: XmlElement, one: XmlElement, behind: readonly string[]): void {
  const others = holder.children.filter(each => typeof each === 'string' || each.local !== one.local)
  const at = others.findLastIndex(each => typeof each !== 'string' && behind.includes(each.local)) + 1
  holder.children = others.toSpliced(at, 0, one)
}

const BEFORE_MERGE = ['zoom', 'displayBackgroundShape', 'mirrorMargins', 'gutterAtTop', 'embedTrueTypeFonts']
const BEFORE_GUARD = [...BEFORE_MERGE, 'mailMerge', 'trackRevisions']

/** What was chosen or taken away in LibreOffice holds: only what it cannot say comes back. */
export function putSettingBack(one: XmlElement, document: XmlElement, settings: XmlElement): void {
  const now = childNamed(one.local === 'background' ? document : settings, one.local)
  if (one.local === 'mailMerge') put(settings, one, BEFORE_MERGE)
  else if (one.local === 'consecutiveHyphenLimit') {
    if (childNamed(settings, 'autoHyphenation')) put(settings, one, ['autoHyphenation'])
  } else if (one.local === 'documentProtection') {
    if (now && attribute(now, 'edit') === attribute(one, 'edit')) put(settings, one, BEFORE_GUARD)
  } else if (one.local === 'background') {
    if (now && attribute(now, 'color') === attribute(one, 'color')) put(document, one, [])
  } else for (const section of sectionsIn(document)) put(section, one, BEFORE_BORDERS)
}

const BEFORE_BORDERS = [
  'headerReference',
  'footerReference',
  'footnotePr',
  'endnotePr',
  'type',
  'pgSz',
  'pgMar',
  'paperSrc',
]
