// Sensitivity labels: a document's visible classification, and how it travels in the properties of Office files.

import type { AsyncZippable, UnzipFileInfo, Unzipped } from 'fflate'
import { tr, trAs } from '../i18n'
import type { PackageWriter } from '../office'
import {
  CUSTOM_PART,
  CUSTOM_REL,
  CUSTOM_TYPE,
  NO_PROPERTIES,
  propertyText,
  withProperty,
} from '../office/customProperties'

export const SENSITIVITY = [
  {
    id: 'public',
    label: 'عام',
    english: 'General',
    color: '#2e7d32',
    about: 'يمكن مشاركته مع أي أحد.',
  },
  {
    id: 'internal',
    label: 'داخلي',
    english: 'Internal',
    color: '#1565c0',
    about: 'لأفراد المؤسسة فقط.',
  },
  {
    id: 'confidential',
    label: 'سري',
    english: 'Confidential',
    color: '#e65100',
    about: 'لأشخاص محددين يحتاجونه في عملهم.',
  },
  {
    id: 'secret',
    label: 'سري جدًا',
    english: 'Highly Confidential',
    color: '#b71c1c',
    about: 'أشد التصنيفات: لعدد قليل جدًا من الأشخاص.',
  },
] as const // `english` is what files hold, whatever the interface says

export type SensitivityId = (typeof SENSITIVITY)[number]['id']

export interface SensitivityValue {
  label: SensitivityId
  mark?: true // printed on every page
}

export const sensitivityOf = (id: unknown) => SENSITIVITY.find(row => row.id === id)

/** Anything stored becomes a label, or none. */
export function cleanSensitivity(value: unknown): SensitivityValue | undefined {
  const { label, mark } = (value ?? {}) as { label?: unknown; mark?: unknown }
  const row = sensitivityOf(label)
  if (!row) return undefined
  return mark ? { label: row.id, mark: true } : { label: row.id }
}

/** The words printed on every page. */
export function markingText(value: SensitivityValue | undefined): string {
  const row = sensitivityOf(value?.label)
  return row ? `${tr('التصنيف')}: ${trAs(row.label, row.english)}` : ''
}

const PROP = 'Tessaline Sensitivity'
const PROP_MARK = 'Tessaline Sensitivity Marking'

const MAX_PART = 4 * 1024 * 1024 // bytes: more is no list of properties
const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'

/** The XML with an element more, just before its end. */
const appendTo = (xml: string, element: string) =>
  xml.replace(/<\/[\w:]+>\s*$/, close => `${element}${close}`)

const read = (files: Unzipped, name: string) =>
  files[name] ? new TextDecoder().decode(files[name]) : undefined
const bytesOf = (text: string) => new TextEncoder().encode(text)

// The labels are in every window, packages in few: what packs them is loaded when it is needed.

async function unpack(data: Uint8Array, only?: string) {
  const { unzip } = await import('fflate')
  return new Promise<Unzipped>((resolve, reject) => {
    const filter = only
      ? (file: UnzipFileInfo) => file.name === only && file.originalSize < MAX_PART
      : undefined
    unzip(data, { filter }, (error, files) => (error ? reject(error) : resolve(files)))
  })
}

async function pack(files: AsyncZippable) {
  const { zip } = await import('fflate')
  return new Promise<Uint8Array>((resolve, reject) => {
    zip(files, (error, data) => (error ? reject(error) : resolve(data)))
  })
}

/** The custom properties with this label, or without any. */
export function labelledProperties(part: string, value: SensitivityValue | undefined): string {
  const row = sensitivityOf(value?.label)
  const labelled = withProperty(part, PROP, row?.english)
  return withProperty(labelled, PROP_MARK, row && String(!!value?.mark))
}

/** Writes the label, when there is one, and other `properties` into a package that has no such part yet. */
export function addSensitivity(
  writer: Pick<PackageWriter, 'addXml' | 'relate'>,
  value: SensitivityValue | undefined,
  properties = NO_PROPERTIES,
): void {
  if (!sensitivityOf(value?.label) && properties === NO_PROPERTIES) return
  writer.addXml(CUSTOM_PART, labelledProperties(properties, value), CUSTOM_TYPE)
  writer.relate('', CUSTOM_REL, CUSTOM_PART)
}

/** The DOCX, XLSX or PPTX package with the label written into it; the same bytes when there is none. */
export async function writeSensitivity(
  data: Uint8Array,
  value: SensitivityValue | undefined,
): Promise<Uint8Array> {
  const row = sensitivityOf(value?.label)
  if (!row) return data
  const files = await unpack(data)

  files[CUSTOM_PART] = bytesOf(labelledProperties(read(files, CUSTOM_PART) ?? HEAD + NO_PROPERTIES, value))

  const types = read(files, '[Content_Types].xml')
  if (types && !types.includes(`/${CUSTOM_PART}`)) {
    const override = `<Override PartName="/${CUSTOM_PART}" ContentType="${CUSTOM_TYPE}"/>`
    files['[Content_Types].xml'] = bytesOf(appendTo(types, override))
  }
  const rels = read(files, '_rels/.rels')
  if (rels && !rels.includes(CUSTOM_REL)) {
    const relationship = `<Relationship Id="rIdTessalineCustom" Type="${CUSTOM_REL}" Target="${CUSTOM_PART}"/>`
    files['_rels/.rels'] = bytesOf(appendTo(rels, relationship))
  }
  return pack(files)
}

/** From a package's bytes, or its files when it is unpacked already. Anything unexpected reads as no label. */
export async function readSensitivity(source: Uint8Array | Unzipped): Promise<SensitivityValue | undefined> {
  try {
    const files = source instanceof Uint8Array ? await unpack(source, CUSTOM_PART) : source
    const custom = read(files, CUSTOM_PART)
    const name = custom && propertyText(custom, PROP)
    const row = SENSITIVITY.find(({ english }) => english === name)
    if (!custom || !row) return undefined
    return cleanSensitivity({ label: row.id, mark: propertyText(custom, PROP_MARK) === 'true' })
  } catch (error) {
    console.error('[sensitivity]', error)
    return undefined
  }
}
