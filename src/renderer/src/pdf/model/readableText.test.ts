/*
 * Checks the text that is copied from Arabic paragraphs whose lines go on in numbers or Latin
 * letters. `copied` builds rows of text, passes them through `readableLines` without edits, and
 * joins the result with `textOfLines`. What is compared is therefore the order of the words and
 * the blanks between lines.
 */
import { expect, test } from 'vitest'
import type { PageContent, TextBlock } from './analysis'
import type { PageBox } from './geometry'
import { readableLines, textOfLines } from './readableText'

const BOX: PageBox = { rect: [0, 0, 400, 400], rotation: 0, unit: 1, width: 400, height: 400 }

/**
 * Blanks become words of their own, as `readableLines` expects when it reverses numbers.
 */
const wordsIn = (text: string) => text.split(/(?<= )|(?= )/).map(word => ({ text: word, w: 20 }))

/** The rows of a full paragraph, each as it reads when it stands alone, and before Latin letters. */
function copied(...rows: (string | readonly [alone: string, beforeLatin: string])[]): string {
  const texts = rows.map((row, i) => {
    const [text, beforeLatin] = typeof row === 'string' ? [row] : row
    return {
      ...{ text, rtl: true, size: 10, x: 50, y: 15 * i, w: 300, h: 12, drawn: i },
      words: wordsIn(text!),
      wordsBeforeLatin: beforeLatin && wordsIn(beforeLatin),
    }
  })
  return textOfLines(readableLines(0, BOX, { texts: texts as unknown as TextBlock[] } as PageContent, []))
}

// After the Latin letters of SA44 the leading numbers of the next row are reversed, blanks
// included; after an Arabic word they stay as they are.
test('an account number that goes on in the next line is copied in its order', () => {
  expect(copied('إلى الحساب رقم SA44 2000 0001', '1234 6789 2345 لدى البنك')).toBe(
    'إلى الحساب رقم SA44 2000 0001 2345 6789 1234 لدى البنك',
  )
  expect(copied('إلى الحساب رقم', '1234 6789 لدى البنك')).toBe('إلى الحساب رقم 1234 6789 لدى البنك')
})

// The second form of a row is used only if the next one begins with a Latin letter, or with a
// number after a Latin word that ends in a hyphen. No blank follows a hyphen or an opening
// bracket.
test('a Latin name that goes on in the next line is copied with the sign between its parts', () => {
  const name = ['الحساب باسم & Palm', 'الحساب باسم Palm &'] as const
  expect(copied(name, 'Partners لدى البنك')).toBe('الحساب باسم Palm & Partners لدى البنك')
  expect(copied(name, 'لدى البنك')).toBe('الحساب باسم & Palm لدى البنك')
  const address = ['البريد -info@palm', 'البريد info@palm-'] as const
  expect(copied(address, 'law.sa للمكتب')).toBe('البريد info@palm-law.sa للمكتب')
  expect(copied('لديه شبكة (', 'stent) في القلب')).toBe('لديه شبكة (stent) في القلب')
  const form = ['النموذج -HR', 'النموذج HR-'] as const
  expect(copied(form, '07 من المدير')).toBe('النموذج HR-07 من المدير')
})
