// @vitest-environment happy-dom
// Two correct the same words, and neither has heard of the other.
import { prosemirrorJSONToYDoc } from '@tiptap/y-tiptap'
import { expect, test } from 'vitest'
import * as Y from 'yjs'
import { Line } from '../../lib/testing/line'
import { documentSchema } from '../schema'
import { behind, type Client, openClient } from '../testing/clients'
import { endStep } from '../undo/history'

function openAll(words: string, names = 'AB') {
  const paragraph = { type: 'paragraph', content: [{ type: 'text', text: words }] }
  const content = { type: 'doc', content: [paragraph] }
  const state = Y.encodeStateAsUpdate(prosemirrorJSONToYDoc(documentSchema(), content, 'default'))
  const clients = [...names].map((name, i) => openClient(name, state, undefined, 1000 + i))
  const line = new Line(clients, () => 2)
  const text = () => {
    line.settle()
    const [first, ...others] = clients.map(({ editor }) => editor.getText({ blockSeparator: '|' }))
    for (const other of others) expect(other).toBe(first)
    return first
  }
  const close = () => {
    for (const { close } of clients) close()
  }
  return { clients, line, text, close }
}

function correct(client: Client, word: string, by: string): void {
  const { view } = client.editor
  const end = behind(client, word)
  view.dispatch(view.state.tr.insertText(by, end - word.length, end))
  endStep(client.undoManager)
}

test('a corrected word stays in its place when somebody comes back who had corrected it as well, and has taken that back', () => {
  for (const word of ['ONE', 'TWO', 'THREE']) {
    const { clients, line, text, close } = openAll('(ONE) (TWO) (THREE)')
    const [one, other] = clients
    line.disconnect(other)
    correct(other, word, 'THAT')
    other.editor.commands.undo()
    correct(one, 'TWO', 'THIS')
    if (word !== 'TWO') correct(one, word, 'THIS')
    line.reconnect(other)
    expect(text()).toBe('(ONE) (TWO) (THREE)'.replace('TWO', 'THIS').replace(word, 'THIS'))
    close()
  }
})
