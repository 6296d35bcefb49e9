import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { RichWords } from './TextLayer'

test('a link on a slide is none of the browser, which would show its address to the audience', () => {
  const marks = [{ type: 'link', attrs: { href: '#slide-a' } }]
  const text = {
    type: 'doc',
    content: [{ type: 'paragraph', content: [{ type: 'text', text: 'a', marks }] }],
  }
  expect(renderToStaticMarkup(<RichWords text={text} />)).toMatch(
    /<a role="link" data-address="#slide-a"(?!.* href=)/,
  )
})
