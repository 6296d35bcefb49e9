import { expect, test } from 'vitest'
import type { PageContent, TextBlock } from './analysis'
import type { PageBox } from './geometry'
import { readableLines, textOfLines } from './readableText'

const BOX: PageBox = { rect: [0, 0, 400, 400], rotation: 0, unit: 1, width: 400, height: 400 }

/** The rows of a full paragraph, each as it reads when it stands alone. */
function copied(...rows: string[]): string {
  const texts = rows.map((text, i) => ({
    ...{ text, rtl: true, size: 10, x: 50, y: 15 * i, w: 300, h: 12, drawn: i },
    words: text.split(/(?<= )|(?= )/).map(word => ({ text: word, w: 20 })),
  }))
  return textOfLines(readableLines(0, BOX, { texts: texts as unknown as TextBlock[] } as PageContent, []))
}

test('an account number that goes on in the next line is copied in its order', () => {
  expect(copied('إلى الحساب رقم SA44 2000 0001', '1234 6789 2345 لدى البنك')).toBe(
    'إلى الحساب رقم SA44 2000 0001 2345 6789 1234 لدى البنك',
  )
  expect(copied('إلى الحساب رقم', '1234 6789 لدى البنك')).toBe('إلى الحساب رقم 1234 6789 لدى البنك')
})
