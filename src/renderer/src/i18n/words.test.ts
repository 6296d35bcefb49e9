/*
 * Checks two things about interface sentences: that a filled template agrees with its numbers in
 * English, and that left-to-right pieces of an Arabic line are isolated. The first goes through
 * the interface table, the second through the pattern in words.ts alone, whatever the language.
 */
import { expect, test, vi } from 'vitest'

// words.ts reads the language once, while it loads, so the stub has to come before the import,
// which is therefore a dynamic one.
vi.stubGlobal('localStorage', { getItem: () => 'en' })
const { inOwnOrder, trWith } = await import('./words')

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

// Square brackets in the expected text stand for the invisible marks U+2066 and U+2069.
test.each([
  ['الصيغة .doc غير مدعومة.', 'الصيغة [.doc] غير مدعومة.'],
  ['(مثل MSFT أو 2222.SR)، حددها', '(مثل MSFT أو [2222.SR])، حددها'],
  ['الفاتورة 2027-118، من -5 إلى 5', 'الفاتورة [2027-118]، من [-5] إلى 5'],
  ['$1:$2 للصفوف و$A:$A للأعمدة', '[$1:$2] للصفوف و[$A:$A] للأعمدة'],
  ['يبدأ بـ https:// وليس بـ Ctrl+S', 'يبدأ بـ [https://] وليس بـ Ctrl+S'],
  ['العمر =DATEDIF(A2,TODAY(),"Y"). ثم', 'العمر [=DATEDIF(A2,TODAY(),"Y")]. ثم'],
  ['تم حفظ Lecture 2 2026.pptx', 'تم حفظ Lecture 2 2026.pptx'],
  ['تم حفظ خطة المبيعات 2026.pptx', 'تم حفظ خطة المبيعات [2026.pptx]'],
  ['جمع تلقائي (Alt+=)', 'جمع تلقائي ([Alt+=])'],
  ['تعليق - ثم 3.5 (من 10)', 'تعليق - ثم 3.5 (من 10)'],
])('in "%s" what an Arabic line would turn stands in its own order', (text, expected) => {
  expect(inOwnOrder(text)).toBe(expected.replaceAll('[', '\u2066').replaceAll(']', '\u2069'))
})
