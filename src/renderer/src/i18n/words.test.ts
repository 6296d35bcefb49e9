import { expect, test, vi } from 'vitest'

vi.stubGlobal('localStorage', { getItem: () => 'en' })
const { trWith } = await import('./words')

test.each([
  ['تم إنشاء {0} اسمًا', [1], '1 name created'],
  ['تم إنشاء {0} اسمًا', [11], '11 names created'],
  ['{0} صفًا، {1} عمودًا', [3, 1], '3 rows, 1 column'],
  ['{0} صفًا، {1} عمودًا', [1, 1], '1 row, 1 column'],
  ['{0} من {1}', [1, 1], '1 of 1'],
  ['حُفظ الماكرو «{0}» ({1} خطوة)', ['1', 1], 'Macro "1" saved (1 step)'],
])('%s of %j', (template, values, expected) => {
  expect(trWith(template, ...values)).toBe(expected)
})
