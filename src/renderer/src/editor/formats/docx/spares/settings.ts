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

/** Leads to another part of the file, which LibreOffice may have dropped. */
const isTied = (element: XmlElement): boolean =>
  Object.keys(element.attributes).some(name => name.startsWith('r:')) || elementsIn(element).some(isTied)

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
  const [borders, ...others] = sectionsIn(document).map(section => childNamed(section, 'pgBorders'))
  const isOne =
    borders && hasArt(borders) && others.every(one => one && elementXml(one) === elementXml(borders))
  const lost = [
    ...elementsIn(settings ?? document).filter(one => isLost(one)),
    ...(background?.children.length ? [background] : []),
    ...(isOne ? [borders] : []),
  ]
  return lost
    .filter(one => !isTied(one))
    .map(one => tag('setting', {}, escapeXml(elementXml(one))))
    .join('')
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

/** Only where LibreOffice shows nothing of it, or has the rest as it was: what was chosen there holds. */
export function putSettingBack(one: XmlElement, document: XmlElement, settings: XmlElement): void {
  const now = childNamed(one.local === 'background' ? document : settings, one.local)
  const isSame = (name: string) => now !== undefined && attribute(now, name) === attribute(one, name)
  if (one.local === 'mailMerge') {
    if (!now) put(settings, one, BEFORE_MERGE)
  } else if (one.local === 'consecutiveHyphenLimit') {
    if (!now && childNamed(settings, 'autoHyphenation')) put(settings, one, ['autoHyphenation'])
  } else if (one.local === 'documentProtection') {
    const hasPassword = ['hash', 'hashValue'].some(name => attribute(now, name) !== '')
    if (isSame('edit') && isSame('enforcement') && !hasPassword) put(settings, one, BEFORE_GUARD)
  } else if (one.local === 'background') {
    if (isSame('color') && !now?.children.length) put(document, one, [])
  } else {
    const sections = sectionsIn(document)
    if (sections.every(section => !childNamed(section, 'pgBorders')))
      for (const section of sections) put(section, one, BEFORE_BORDERS)
  }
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
