// LibreOffice says nothing of lines that run from the left. Opened there again, those below a line from the right would run as it.

import { directionOf } from '../../../model'

const LINE = /<a:p>(?:(?!<\/a:p>).)*<\/a:p>/gs

/** The slide as it says it, with the direction of these lines. */
export const withLeftLines = (slide: string): string =>
  slide.replace(LINE, line => {
    const words = [...line.matchAll(/<a:t>([^<]*)/g)]
      .map(([, text]) => text.replace(/&[^;]*;/g, ' '))
      .join('')
    if (/<a:pPr\b[^>]*\srtl=/.test(line) || directionOf(words) !== 'ltr') return line
    return line.includes('<a:pPr')
      ? line.replace('<a:pPr', '<a:pPr rtl="0"')
      : line.replace('<a:p>', '<a:p><a:pPr rtl="0"/>')
  })
