// How the sheets of an OpenDocument file are viewed: which one is shown, frozen rows and columns, grid lines, and the zoom.

import { attribute, childrenNamed, escapeXml, textIn, type XmlElement } from '../../../office'
import type { SheetFields } from '../../model/records'
import { tag } from '../markup'
import { descendants } from '../xlsx/parts'
import { percentOf, zoomFrom } from '../zoom'

type View = Pick<SheetFields, 'freezeRows' | 'freezeCols' | 'gridlines' | 'zoom'>

/**
 * Written by split and asked for by readViews, so both directions agree on which split mode means
 * frozen.
 */
const FROZEN = 2
const IN_PERCENT = 0

const namespaces = (office: string) => ({
  'xmlns:office': `${office}:office:1.0`,
  'xmlns:config': `${office}:config:1.0`,
  'office:version': '1.2',
})

/** The views by the sheets' names. */
export function settingsXml(
  oasis: string,
  views: readonly (View & { name: string })[],
  active: string,
): string {
  // Escaping happens here because tag takes its content as finished XML, so a sheet named "A & B"
  // would otherwise break the file.
  const item = (name: string, type: string, value: string | number | boolean) =>
    tag('config:config-item', { 'config:name': name, 'config:type': type }, escapeXml(String(value)))
  // Yields nothing for a count of 0 or undefined. Counting starts at 0, so a count of 2 is both
  // the number of frozen rows and the index of the first row that scrolls, which is why it is
  // written twice.
  const split = (axis: string, count = 0) =>
    count
      ? item(`${axis}SplitMode`, 'short', FROZEN) +
        item(`${axis}SplitPosition`, 'int', count) +
        item(axis === 'Vertical' ? 'PositionBottom' : 'PositionRight', 'int', count)
      : ''
  // ActiveSplitRange depends on the columns alone: 3 with frozen columns, 2 without, whatever the
  // rows do. Grid lines left undefined are written as shown, as just false hides them.
  const entries = views.map(({ name, freezeRows, freezeCols, gridlines, zoom }) =>
    tag(
      'config:config-item-map-entry',
      { 'config:name': name },
      split('Horizontal', freezeCols) +
        split('Vertical', freezeRows) +
        item('ActiveSplitRange', 'short', freezeRows ? (freezeCols ? 3 : 2) : freezeCols ? 3 : 2) +
        item('ZoomType', 'short', IN_PERCENT) +
        item('ZoomValue', 'int', percentOf({ name, zoom })) +
        item('ShowGrid', 'boolean', gridlines !== false),
    ),
  )
  const view = tag(
    'config:config-item-map-entry',
    {},
    tag('config:config-item-map-named', { 'config:name': 'Tables' }, entries.join('')) +
      item('ActiveTable', 'string', active),
  )
  const set = tag(
    'config:config-item-set',
    { 'config:name': 'ooo:view-settings' },
    tag('config:config-item-map-indexed', { 'config:name': 'Views' }, view),
  )
  return tag('office:document-settings', namespaces(oasis), tag('office:settings', {}, set))
}

/** The name of the sheet that the file shows. */
export function shownIn(settings: XmlElement | undefined): string | undefined {
  // Looked up at any depth, since the item lies within several nested maps. Undefined when the
  // settings don't name a sheet.
  const item = descendants(settings, 'config-item').find(each => attribute(each, 'name') === 'ActiveTable')
  return item && textIn(item)
}

/**
 * Fields are set where they differ from the usual view, so a sheet with no frozen panes and
 * visible grid lines gets neither entry. If two entries carry one name, the later wins.
 */
export function readViews(settings: XmlElement | undefined): Map<string, View> {
  const tables = descendants(settings, 'config-item-map-named').find(
    element => attribute(element, 'name') === 'Tables',
  )
  return new Map(
    childrenNamed(tables, 'config-item-map-entry').map(entry => {
      const items = new Map(
        childrenNamed(entry, 'config-item').map(item => [attribute(item, 'name'), textIn(item)]),
      )
      // A missing mode becomes NaN, which isn't FROZEN, so it gives 0, as does a split that is
      // merely movable.
      const frozen = (axis: string) =>
        Number(items.get(`${axis}SplitMode`)) === FROZEN ? Number(items.get(`${axis}SplitPosition`)) : 0
      const [freezeRows, freezeCols] = [frozen('Vertical'), frozen('Horizontal')]
      // A missing position is NaN and fails the test for more than 0, so it is dropped too.
      // ZoomValue counts just for a zoom in percent, which is also assumed when ZoomType is
      // missing.
      return [
        attribute(entry, 'name'),
        {
          ...(freezeRows > 0 && { freezeRows }),
          ...(freezeCols > 0 && { freezeCols }),
          ...(items.get('ShowGrid') === 'false' && { gridlines: false }),
          ...(Number(items.get('ZoomType') ?? IN_PERCENT) === IN_PERCENT &&
            zoomFrom(Number(items.get('ZoomValue')))),
        },
      ]
    }),
  )
}
