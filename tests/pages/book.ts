// A document laid out into pages in a real browser, on screen and on paper.
import { type BuiltPage, openBuiltPage } from '../files/builtPage'
import { sheetTexts } from './paper'

const MODULE = 'src/renderer/src/editor/testing/pages/page.ts'

export interface PageFacts {
  pages: number
  steps: number[]
  starts: string[]
}

export interface Book {
  source: BuiltPage
  call: <Result>(name: string, ...args: unknown[]) => Promise<Result>
  /** Shows another document, and answers once its pages stand. */
  open: (options: object) => Promise<PageFacts>
  print: () => Promise<string[]>
  close: () => Promise<void>
}

export async function openBook(): Promise<Book> {
  const source = await openBuiltPage(MODULE)
  const { call } = source
  return {
    source,
    call,
    open: async options => {
      await source.page.reload()
      await call('open', options)
      return call('facts')
    },
    print: async () => sheetTexts(await source.page.pdf({ preferCSSPageSize: true, printBackground: true })),
    close: source.close,
  }
}
