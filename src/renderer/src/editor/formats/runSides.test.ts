/*
 * Checks where a line is cut into runs: `runSides` gives each place a direction, `partsBySide`
 * cuts there, and R or L before each bracketed part shows the result.
 */
import { expect, test } from 'vitest'
import { partsBySide, runSides } from './runSides'

const parts = (text: string, rtl: boolean) =>
  partsBySide(text, runSides(text, rtl))
    .map(part => `${part.rtl ? 'R' : 'L'}[${part.text}]`)
    .join('')

// Digits without letters before them follow the line, as in the date.
test.each([
  ['اتصل (تحويلة 214).', true, 'R[اتصل (تحويلة 214).]'],
  ['تقنية Character Recognition (OCR) على 250', true, 'R[تقنية ]L[Character Recognition (OCR)]R[ على 250]'],
  ['الدرجة (Economy)، مع', true, 'R[الدرجة (]L[Economy]R[)، مع]'],
  ['HB-2041: مكتب', true, 'L[HB-2041]R[: مكتب]'],
  ['See «المكتب 2» now.', false, 'L[See «]R[المكتب 2]L[» now.]'],
  ['29/12/2026', true, 'R[29/12/2026]'],
  ['£12', false, 'L[£12]'],
  ['هاتف cafe\u0301 ', true, 'R[هاتف ]L[cafe\u0301]R[ ]'],
])('%s', (text, rtl, expected) => expect(parts(text, rtl)).toBe(expected))
