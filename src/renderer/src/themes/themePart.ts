// Theme parts: the colours and fonts of a design, as every Office file keeps them.
import { english } from '../i18n'
import {
  type Archive,
  attributeNamed,
  childNamed,
  elementsIn,
  escapeXml,
  openArchive,
  PACKAGE_ROOT,
  PackageWriter,
  parseXml,
  type XmlElement,
} from '../office'
import { safeFont } from './clean'
import type { ColorScheme, FontScheme } from './types'

/** The name of the theme in every file written here: what tells such a file from those of other programs. */
export const OWN_THEME = 'Quorvel'

/** A theme read from a file; the ids of its schemes are "file". */
export interface FileTheme {
  name: string
  colors: ColorScheme
  fonts: FontScheme
}

const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006/main'
export const THEME_TYPE = 'application/vnd.openxmlformats-officedocument.theme+xml'
const MANAGER_TYPE = 'application/vnd.openxmlformats-officedocument.themeManager+xml'
const FROM_FILE = 'من الملف'

const SOLID = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>'
const FORMAT_SCHEME = [
  '<a:fmtScheme name="Office">',
  `<a:fillStyleLst>${SOLID.repeat(3)}</a:fillStyleLst>`,
  `<a:lnStyleLst>${[6350, 12700, 19050].map(width => `<a:ln w="${width}">${SOLID}</a:ln>`).join('')}</a:lnStyleLst>`,
  `<a:effectStyleLst>${'<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)}</a:effectStyleLst>`,
  `<a:bgFillStyleLst>${SOLID.repeat(3)}</a:bgFillStyleLst>`,
  '</a:fmtScheme>',
].join('')

interface ThemeNames {
  name?: string
  /** The built-in schemes go by their ids, not by their Arabic names. */
  inEnglish?: boolean
}

/** The theme part without its XML declaration. */
export function themeXml(
  colors: ColorScheme,
  fonts: FontScheme,
  { name = OWN_THEME, inEnglish }: ThemeNames = {},
): string {
  const nameOf = ({ id, name }: ColorScheme | FontScheme) =>
    escapeXml(inEnglish && !['custom', 'file'].includes(id) ? id : name)
  const slots: [string, string][] = [
    ['dk1', '#000000'],
    ['lt1', '#FFFFFF'],
    ['dk2', colors.dk2],
    ['lt2', colors.lt2],
    ...colors.accents.map((color, i): [string, string] => [`accent${i + 1}`, color]),
    ['hlink', colors.hlink],
    ['folHlink', colors.folHlink],
  ]
  const slot = ([key, color]: [string, string]) =>
    `<a:${key}><a:srgbClr val="${color.slice(1).toUpperCase()}"/></a:${key}>`
  const font = (key: string, family: string) => {
    const typeface = escapeXml(family)
    return `<a:${key}><a:latin typeface="${typeface}"/><a:ea typeface=""/><a:cs typeface="${typeface}"/></a:${key}>`
  }
  return [
    `<a:theme xmlns:a="${DRAWING}" name="${escapeXml(name)}"><a:themeElements>`,
    `<a:clrScheme name="${nameOf(colors)}">${slots.map(slot).join('')}</a:clrScheme>`,
    `<a:fontScheme name="${nameOf(fonts)}">`,
    font('majorFont', fonts.heading),
    font('minorFont', fonts.body),
    `</a:fontScheme>${FORMAT_SCHEME}</a:themeElements></a:theme>`,
  ].join('')
}

/** A `.thmx` file, which Word and PowerPoint both open. */
export function themeFile(colors: ColorScheme, fonts: FontScheme, name: string): Uint8Array {
  const pack = new PackageWriter()
  const manager = 'theme/theme/themeManager.xml'
  pack.relate(PACKAGE_ROOT, 'officeDocument', manager)
  pack.relate(manager, 'theme', 'theme1.xml')
  pack.addXml(manager, `<a:themeManager xmlns:a="${DRAWING}"/>`, MANAGER_TYPE)
  pack.addXml('theme/theme/theme1.xml', themeXml(colors, fonts, { name, inEnglish: english }), THEME_TYPE)
  return pack.finish()
}

const FALLBACKS = { dk2: '#44546A', lt2: '#E7E6E6', hlink: '#0563C1', folHlink: '#954F72' }
const ACCENT = '#4472C4'

/** Null for text that holds no colour scheme. */
export function readThemeXml(xml: string): FileTheme | null {
  let root: XmlElement
  try {
    root = parseXml(xml)
  } catch (error) {
    console.warn('[theme]', error)
    return null
  }
  const scheme = firstNamed(root, 'clrScheme')
  if (!scheme) return null
  const fonts = firstNamed(root, 'fontScheme')
  const color = (slot: string, fallback: string) => {
    const [value] = elementsIn(childNamed(scheme, slot) ?? EMPTY)
    const digits = value && (attributeNamed(value, 'lastClr') || attributeNamed(value, 'val'))
    return digits && /^[0-9a-f]{6}$/i.test(digits) ? `#${digits.toUpperCase()}` : fallback
  }
  const font = (key: string) => {
    const latin = childNamed(firstNamed(root, key) ?? EMPTY, 'latin')
    return safeFont(latin && attributeNamed(latin, 'typeface'), 'Calibri')
  }
  return {
    name: root.attributes.name ?? FROM_FILE,
    colors: {
      id: 'file',
      name: scheme.attributes.name ?? FROM_FILE,
      dk2: color('dk2', FALLBACKS.dk2),
      lt2: color('lt2', FALLBACKS.lt2),
      accents: [1, 2, 3, 4, 5, 6].map(n => color(`accent${n}`, ACCENT)),
      hlink: color('hlink', FALLBACKS.hlink),
      folHlink: color('folHlink', FALLBACKS.folHlink),
    },
    fonts: {
      id: 'file',
      name: fonts?.attributes.name ?? FROM_FILE,
      heading: font('majorFont'),
      body: font('minorFont'),
    },
  }
}

const EMPTY: XmlElement = { name: '', local: '', attributes: {}, children: [] }

/** The first element of that name at any depth, itself included. */
export function firstNamed(element: XmlElement, local: string): XmlElement | undefined {
  if (element.local === local) return element
  for (const child of elementsIn(element)) {
    const found = firstNamed(child, local)
    if (found) return found
  }
  return undefined
}

/** The theme of a theme file or of any Office file; null when it has none. Throws for what is no archive. */
export function readThemeFile(data: Uint8Array): FileTheme | null {
  const archive: Archive = openArchive(data)
  const part = archive.names.find(name => /(^|\/)theme\d*\.xml$/.test(name))
  const xml = part && archive.text(part)
  return xml ? readThemeXml(xml) : null
}
