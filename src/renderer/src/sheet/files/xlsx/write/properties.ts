// What a workbook's file says about itself, its author and its label.

import { cleanSensitivity, labelledProperties } from '../../../../lib/sensitivity'
import { PACKAGE_ROOT, type PackageWriter } from '../../../../office'
import { CUSTOM_PART, CUSTOM_REL, CUSTOM_TYPE, NO_PROPERTIES } from '../../../../office/customProperties'
import type { TableDef } from '../../../model/records'
import { tag, textTag } from '../../markup'
import type { BookSnapshot } from '../../snapshot'
import { CORE, EXTENDED, OWN_NAME } from '../properties'
import { withTableLooks } from '../tableLooks'
import type { PartWriter } from './context'

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const CORE_NAMESPACES = {
  'xmlns:cp': `${PACKAGE}/metadata/core-properties`,
  'xmlns:dc': 'http://purl.org/dc/elements/1.1/',
  'xmlns:dcterms': 'http://purl.org/dc/terms/',
  'xmlns:xsi': 'http://www.w3.org/2001/XMLSchema-instance',
}
const EXTENDED_NAMESPACE = 'http://schemas.openxmlformats.org/officeDocument/2006/extended-properties'
const DUBLIN_CORE = new Set(['title', 'subject', 'description', 'creator'])

const moment = (time: number) => new Date(time).toJSON()?.replace(/\.\d+/, '')

export function addProperties(
  writer: PackageWriter,
  { docProps = {}, sensitivity }: BookSnapshot['props'],
  tables: readonly TableDef[],
): void {
  const values: Record<string, unknown> = { ...docProps, author: docProps.author || OWN_NAME }
  const texts = (locals: Record<string, string>, prefix: (local: string) => string) =>
    Object.entries(locals).map(([name, local]) => textTag(prefix(local) + local, String(values[name] ?? '')))
  const core = [
    ...texts(CORE, local => (DUBLIN_CORE.has(local) ? 'dc:' : 'cp:')),
    docProps.lastPrinted ? textTag('cp:lastPrinted', moment(docProps.lastPrinted)) : '',
    ...['created', 'modified'].map(name =>
      tag(`dcterms:${name}`, { 'xsi:type': 'dcterms:W3CDTF' }, moment(Date.now())),
    ),
  ]
  writer.addXml(
    'docProps/core.xml',
    tag('cp:coreProperties', CORE_NAMESPACES, core.join('')),
    'application/vnd.openxmlformats-package.core-properties+xml',
  )
  writer.relate(PACKAGE_ROOT, `${PACKAGE}/relationships/metadata/core-properties`, 'docProps/core.xml')
  const extended = [textTag('Application', OWN_NAME), ...texts(EXTENDED, () => '')]
  writer.addXml(
    'docProps/app.xml',
    tag('Properties', { xmlns: EXTENDED_NAMESPACE }, extended.join('')),
    'application/vnd.openxmlformats-officedocument.extended-properties+xml',
  )
  writer.relate(PACKAGE_ROOT, 'extended-properties', 'docProps/app.xml')
  const custom = withTableLooks(labelledProperties(NO_PROPERTIES, cleanSensitivity(sensitivity)), tables)
  if (custom !== NO_PROPERTIES) addCustomProperties(writer, custom)
}

export function addCustomProperties(writer: Pick<PartWriter, 'addXml' | 'relate'>, part: string): void {
  writer.addXml(CUSTOM_PART, part, CUSTOM_TYPE)
  writer.relate(PACKAGE_ROOT, CUSTOM_REL, CUSTOM_PART)
}
