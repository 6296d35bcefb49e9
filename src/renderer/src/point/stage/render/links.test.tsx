/*
 * Renders one linked word to static markup twice, without and with `printing` in the context, to
 * hold `RichWords` to rewriting links for the screen only.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { SlideContext } from './context'
import { RichWords } from './TextLayer'

test('a link on a slide is none of the browser, which would show its address to the audience, but one in print', () => {
  const marks = [{ type: 'link', attrs: { href: '#slide-a' } }]
  const text = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'a', marks }] }],
  }
  // The lookahead also rejects a real `href` anywhere later on the line.
  expect(renderToStaticMarkup(<RichWords text={text} />)).toMatch(
    /<a role="link" data-address="#slide-a"(?!.* href=)/,
  )
  const printed = (
    <SlideContext value={{ printing: true }}>
      <RichWords text={text} />
    </SlideContext>
  )
  expect(renderToStaticMarkup(printed)).toContain('<a href="#slide-a"')
})
