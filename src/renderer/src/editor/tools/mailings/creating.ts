// The Create group's work: envelopes or labels as a new document, for one address or for the whole list.

import { envelopeLayout, envelopesDocument, singleEnvelope } from '../../mailings/model/envelopes'
import { type LabelPlace, type LabelPreset, labelsDocument, sameLabels } from '../../mailings/model/labels'
import { selectedRanges, textIn } from '../../review/words'
import { hasRecipients, type Merge } from './merge'
import { upToDate } from './upToDate'

/**
 * The address counts only for scope 'one'; for 'all' the addresses come from the records.
 */
interface Request {
  scope: 'all' | 'one'
  address: string
  print: boolean
}

export interface EnvelopeRequest extends Request {
  sender: string
  size: string
}

/**
 * The preset serves both scopes, while single is read only for one address.
 */
export interface LabelRequest extends Request {
  preset: LabelPreset
  single: LabelPlace | null
}

/**
 * Each selected range goes on a line of its own, and space around the whole is cut.
 */
export function selectedAddress({ editor }: Merge): string {
  const { doc, selection } = editor.state
  return selectedRanges(selection)
    .map(range => textIn(doc, range))
    .join('\n')
    .trim()
}

/**
 * Only a run for the whole list needs recipients, so a single envelope neither waits for upToDate
 * nor asks for a list.
 */
export async function makeEnvelope(
  shown: Merge,
  { scope, address, sender, size, print }: EnvelopeRequest,
): Promise<void> {
  const merge = scope === 'all' ? await upToDate(shown) : shown
  if (!merge) return
  const { actions, records, columns, match } = merge
  // Asked of the refreshed records, which may differ from those shown when the dialog opened.
  if (scope === 'all' && !hasRecipients(merge, records)) return
  // For a single envelope content and layout are made apart, so both must get the same size.
  const { content, layout } =
    scope === 'all'
      ? envelopesDocument(records, columns, sender, size, match)
      : { content: singleEnvelope(sender, address, size), layout: envelopeLayout(size) }
  actions.openNewDocument('{0} (مغلفات)', content, layout, { print })
}

/**
 * Goes the way of makeEnvelope: refresh and check for the whole list, straight on for one address.
 */
export async function makeLabels(
  shown: Merge,
  { scope, address, preset, single, print }: LabelRequest,
): Promise<void> {
  const merge = scope === 'all' ? await upToDate(shown) : shown
  if (!merge) return
  const { actions, records, columns, match } = merge
  if (scope === 'all' && !hasRecipients(merge, records)) return
  const { content, layout } =
    scope === 'all' ? labelsDocument(records, columns, preset, match) : sameLabels(address, preset, single)
  actions.openNewDocument('{0} (ملصقات)', content, layout, { print })
}
