// Several devices in one workbook, by chance: all end with the same cells, no word is gone that nobody deleted, none stands
// twice, and of two that met in a cell both writers are told once, and nobody else, also when their steps of undo are dropped, or
// the program is started again without a connection.
// DEVICE_RUNS tries more of them, from DEVICE_SEED on.

import { expect, test } from 'vitest'
import {
  type Acts,
  type Conditions,
  CUTTING,
  CUTTING_MOVED,
  MOVING,
  NARROW,
  play,
  SMALL,
  TYPING,
  TYPING_CLOSE,
} from '../../testing/devices'

const RUNS = Number(process.env.DEVICE_RUNS ?? 12)
const FIRST = Number(process.env.DEVICE_SEED ?? 1)

const { write, restyle } = TYPING
const { undo: _undo, redo: _redo, ...FORWARD } = { ...TYPING, ...MOVING }

test.each<[string, Acts, Conditions, number[]?]>([
  // A look is given to a cell that had it, while another device writes there; and to a word that was just written in a cell from
  // which a look had been taken back.
  // Then a word that was taken back and written again belongs to a record that both go on with. In the last one, somebody writes
  // over a word that its writer takes back and repeats, and undoes that when each has a row of its own. Then one joins with a new
  // look of a word that the server has, and another had given the old one. From 17 on, somebody takes back what another writes over.
  [
    'write, restyle and undo',
    TYPING,
    {},
    [
      ...[900869, 101002629, 101002101, 814000191, 31400070, 17, 35, 69, 439],
      // Somebody takes back a word and its look, and repeats both, while another writes there.
      64001280,
    ],
  ],
  // Somebody takes back what he had written over a word, while another colours it.
  [
    'write in the same few cells, empty them and take that back',
    TYPING_CLOSE,
    { ...SMALL, steps: 7, isExact: true },
    [
      ...[1083, 2049, 2181],
      // Somebody writes in a cell that another had emptied, and that one takes it back without a connection.
      710000133,
    ],
  ],
  [
    'cut words, paste them over each other and take that back',
    CUTTING,
    { ...NARROW, devices: 2, steps: 4, isExact: true },
    [
      // One colours a word over which the other pastes, and takes that back.
      ...[540000826, 540000866],
      // One pastes a word where the other cuts one, and that one colours the former.
      540000896,
      // Somebody writes in a cell from which a word was cut, before that comes back.
      540002426,
      // Somebody colours his own word, over which another pastes.
      540000289,
      // One moves a coloured word below the list before he hears of the colour.
      540002254,
      // One pastes a word over another one and takes that back, while the other is cut or coloured.
      ...[540002399, 540002448, 940000425],
      // Words are pasted into one cell, or over one that was coloured.
      ...[540000878, 900000693, 900002796, 910001794],
      // One takes back what he had pasted over a word that the other cuts, or where that one pastes something since.
      ...[930001268, 930004227, 980002299, 980002873],
    ],
  ],
  [
    'cut words while rows are moved',
    CUTTING_MOVED,
    { steps: 8 },
    [
      // Somebody colours a word that another cuts, while a row comes in or goes, or the list is sorted.
      ...[994000314, 994001637, 994001699, 994002295, 994005559],
      // One takes back the move of a row that he had cut something out of, or the cut, when another has deleted a row.
      ...[994002665, 994002949],
      // Two cut words into one cell, or a word goes to another column of its row.
      ...[994000617, 994005527],
    ],
  ],
  [
    'cut words while rows are moved, for long',
    CUTTING_MOVED,
    { steps: 20 },
    // One repeats a cut that he had taken back, or cuts a word where rows have come in.
    [970000214, 970000557],
  ],
  [
    'cut words over each other, three of them',
    CUTTING,
    { ...NARROW, steps: 8 },
    [
      // One writes over a word that he has cut, or takes back a cut or a colour, while others do something to that word.
      ...[970000404, 970002499, 970001209],
      // A word comes back under one that was pasted over it.
      970001744,
    ],
  ],
  [
    'write while steps of undo go and programs start again',
    TYPING,
    { forgets: true, restarts: true },
    // One colours a free cell in which another writes, and takes that back.
    [600144, 600180],
  ],
  [
    'write and restyle',
    { write, restyle },
    { restarts: true },
    [
      // Some colour the cell in which others write.
      ...[79, 97, 366, 554, 1074, 1158, 1223, 31500368, 41001484],
      // The same, while a third one writes over a word that he knew.
      ...[276, 77000395, 77002244],
      // Whoever joins has coloured the cell in which he writes.
      ...[178, 536],
      // Three colour one word, and somebody begins a record, or writes over the word.
      ...[81000394, 64003344],
    ],
  ],
  ['move rows, two of them', { ...TYPING, ...MOVING }, { devices: 2, steps: 4 }],
  // One only colours a cell in which two others write at once.
  ['move rows in a few steps', { ...TYPING, ...MOVING }, { steps: 10 }, [770051049]],
  [
    'take nothing back',
    FORWARD,
    { steps: 10 },
    [
      // Others write over cells, or delete their rows, that one had only coloured or moved. From 1002 on, he hears of it late.
      ...[96, 107, 153, 225, 230, 246, 248, 265, 1002, 31000308, 301000715],
      // One colours a free cell in which another writes, while a third one moves rows.
      21212,
      // Three begin the same free row, and one moves it before he hears that another has parted his record from it.
      601000992,
      // Two write in a cell that the third has coloured.
      640000395,
    ],
  ],
  [
    'take nothing back for long',
    FORWARD,
    { steps: 24 },
    [
      // One colours a cell, and deletes its row before he hears of a word there.
      1104,
      // Two colour one word while its rows are moved.
      ...[53000271, 64002173, 64002834],
      // A word that was moved is coloured where another sorts the list.
      81000077,
      // Two write in one cell, and rows that one has put in go again when both copies become one.
      ...[520000072, 520000143, 520000210],
    ],
  ],
  [
    'move rows in many steps',
    { ...TYPING, ...MOVING },
    {},
    [
      // Several delete the same row, sort around it, and bring it back.
      ...[20, 343, 475, 1464, 10257, 2026258, 51000324, 61000307, 840000161, 950000061],
      // Two give cells the same look, and one takes that back; one colours what another has just moved.
      ...[2000186, 61000281, 61001196],
      // The same, while a third one moves them.
      ...[601000489, 601000913],
      // One deletes a record, or only colours it, while others delete it too and a third one writes there.
      ...[710010065, 730030513],
      // A third one moves rows after two have written in one cell.
      ...[51000087, 61000664],
      // Two delete the same two rows of a list that both have sorted.
      64002440,
      // One takes back the deletion of a row that stands again already, as another wrote in it.
      64001409,
    ],
  ],
  [
    'move rows while programs start again',
    { ...TYPING, ...MOVING },
    { forgets: true, restarts: true },
    [2000263, 710050059],
  ],
])(
  'devices that %s lose nothing',
  (_what, acts, conditions, also = []) => {
    const seeds = [...Array.from({ length: RUNS }, (_, i) => FIRST + i), ...also]
    const played = seeds.map(seed => play(seed, acts, conditions))
    const isWrong = ({ isEqual, log: _, ...faults }: ReturnType<typeof play>) =>
      !isEqual || Object.values(faults).some(({ length }) => length)
    expect(played.filter(isWrong)).toEqual([])
  },
  3_600_000,
)
