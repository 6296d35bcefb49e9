// The dialogs of the Mailings tab, one at a time, and what becomes of their answers.

import { dialogResult } from '../../../../../common/bothChanges'
import { IS_GONE } from '../../../ui'
import type { FieldMatch } from '../../mailings'
import {
  isSameList,
  listResult,
  type RecipientList,
  readList,
  readMatch,
  recordOf,
  writeList,
  writeMatch,
} from '../../mailings/model/recipients'
import { BlockDialog } from './BlockDialog'
import { makeEnvelope, makeLabels, selectedAddress } from './creating'
import { EnvelopesLabelsDialog } from './EnvelopesLabelsDialog'
import { FindRecipientDialog } from './FindRecipientDialog'
import { LabelOptionsDialog } from './LabelOptionsDialog'
import { newList, takeList } from './lists'
import { MatchFieldsDialog } from './MatchFieldsDialog'
import { insertFields, type Merge } from './merge'
import { RecipientsDialog } from './RecipientsDialog'
import { startLabels } from './starting'

/**
 * Picks the dialog for the current name and connects its answer to the code that acts on it. The
 * dialogs named here can open without a recipient list; the others come after a check that there
 * is one. Edits of the list and of the field match are saved against the state the dialog was
 * opened with, so that changes made to the document in the meantime are taken into account.
 */
const WITHOUT_LIST = ['envelopes', 'labels', 'labelOptions', 'newList'] as const

export type MergeDialog =
  (typeof WITHOUT_LIST)[number] | 'recipients' | 'address' | 'greeting' | 'match' | 'find'

/**
 * Any name outside WITHOUT_LIST counts as needing a list, so a new dialog is treated that way
 * until it is added there.
 */
export const needsList = (dialog: MergeDialog): boolean => !WITHOUT_LIST.some(name => name === dialog)

interface MergeDialogsProps {
  merge: Merge
  dialog: MergeDialog
  onClose: () => void
}

/**
 * Taking a slice instead of rows[0] gives an empty array for a list without rows, so recordOf is
 * not called on undefined.
 */
const firstRecord = ({ columns, rows }: RecipientList) => rows.slice(0, 1).map(row => recordOf(columns, row))

export function MergeDialogs({ merge, dialog, onClose }: MergeDialogsProps) {
  const { editor, actions, list, columns, records, match } = merge
  const { ydoc } = actions
  // Wraps a handler so that the dialog closes first and the answer is used afterwards. Whatever
  // the handler returns, even a promise, is dropped.
  const closing =
    <Answer extends unknown[]>(use: (...answer: Answer) => unknown) =>
    (...answer: Answer) => {
      onClose()
      use(...answer)
    }
  // Reads the list again at the moment of saving, as the document may have changed while the
  // dialog was open. If the list is gone or is a different one, nothing is written and a message
  // appears; otherwise listResult works out the outcome from the opened, the edited and the
  // present list.
  const saveList = (made: RecipientList, seen: RecipientList) => {
    const now = readList(ydoc)
    if (now && isSameList(seen, now)) writeList(ydoc, listResult(seen, made, now))
    else actions.toast(IS_GONE)
  }
  // Combines the same three states for the field match: as opened, as edited and as stored now.
  const saveMatch = (made: FieldMatch, seen: FieldMatch) =>
    writeMatch(ydoc, dialogResult(seen, made, readMatch(ydoc)))

  if (dialog === 'envelopes' || dialog === 'labels')
    return (
      <EnvelopesLabelsDialog
        tab={dialog}
        seed={selectedAddress(merge)}
        count={records.length}
        onEnvelope={closing(request => makeEnvelope(merge, request))}
        onLabels={closing(request => makeLabels(merge, request))}
        onClose={onClose}
      />
    )
  if (dialog === 'labelOptions')
    return <LabelOptionsDialog onPick={closing(preset => startLabels(merge, preset))} onClose={onClose} />
  // newList runs on each render of this branch, but RecipientsDialog copies its list into state on
  // mount, so the later ones have no effect on what is being typed.
  if (dialog === 'newList')
    return (
      <RecipientsDialog
        list={newList()}
        onSave={closing(typed => takeList(actions, typed))}
        onClose={onClose}
      />
    )
  // Must stay below the dialogs that work without a list and above those that read it. It also
  // narrows the type of list for the rest of the function.
  if (!list) return null
  if (dialog === 'recipients')
    return <RecipientsDialog list={list} onSave={closing(saveList)} onClose={onClose} />
  if (dialog === 'match')
    return <MatchFieldsDialog columns={columns} match={match} onSave={closing(saveMatch)} onClose={onClose} />
  // The hit goes straight to setMergeIndex without the closing wrapper, so the dialog stays open
  // for further searches. With no preview on, the search starts from position 0.
  if (dialog === 'find')
    return (
      <FindRecipientDialog
        columns={columns}
        records={records}
        start={actions.mergeIndex ?? 0}
        onFound={actions.setMergeIndex}
        onClose={onClose}
      />
    )
  // Address and greeting are the two names left here. If no record is to be merged, the first row
  // of the list still serves as a sample. saveMatch is not wrapped in closing, because BlockDialog
  // returns to its own options after matching.
  return (
    <BlockDialog
      kind={dialog}
      columns={columns}
      records={records.length ? records : firstRecord(list)}
      match={match}
      onMatch={saveMatch}
      onInsert={closing(attrs => insertFields(editor, { type: 'mergeBlock', attrs }))}
      onClose={onClose}
    />
  )
}
