// @vitest-environment happy-dom
import type { Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import type { PictureLook } from '../../pictures'
import { exchange, openSharedEditor } from '../testing/plainEditor'
import {
  applyCrop,
  changePixels,
  compressPictures,
  resetPicture,
  selectedImage,
  setLook,
  setPictureStyle,
} from '.'

const picture = vi.hoisted(() => ({ compress: async (src: string) => src }))
vi.mock('../../pictures/process', async original => ({
  ...(await original<object>()),
  compressPicture: (src: string) => picture.compress(src),
}))

const PNG = 'data:image/png;base64,'
const image = (name: string, attrs = {}) => ({
  type: 'image',
  attrs: { src: PNG + name.repeat(40), width: 400, height: 300, name, ...attrs },
})

let editor: Editor
let other: Editor // the same document on another device
let merge: () => void

beforeEach(() => {
  const [mine, theirs] = [new Y.Doc(), new Y.Doc()]
  editor = openSharedEditor(mine)
  other = openSharedEditor(theirs)
  merge = () => exchange(mine, theirs)
  editor.commands.setContent({
    type: 'doc',
    content: ['A', 'B'].map(name => ({
      type: 'paragraph',
      content: [{ type: 'text', text: 'x' }, image(name)],
    })),
  })
  merge()
  select(editor, 'A')
})

function find(editor: Editor, name: string): { pos: number; attrs: Record<string, any> } {
  const found: { pos: number; attrs: Record<string, any> }[] = []
  editor.state.doc.descendants((node, pos) => {
    if (node.attrs.name === name) found.push({ pos, attrs: node.attrs })
  })
  return found[0]
}

function select(editor: Editor, name: string) {
  const { doc, tr } = editor.state
  editor.view.dispatch(tr.setSelection(NodeSelection.create(doc, find(editor, name).pos)))
}

const lookOf = (name: string): PictureLook => JSON.parse(find(editor, name).attrs.fx)

test('a style replaces frame and effects and leaves the colours', () => {
  setLook(editor, { brightness: 20, recolor: 'red', shadow: 'deep', shape: 'star' })
  setPictureStyle(editor, { border: { color: '#000000', width: 9 } })
  expect(lookOf('A')).toEqual({ brightness: 20, recolor: 'red', border: { color: '#000000', width: 9 } })
  setLook(editor, { brightness: undefined, recolor: undefined, border: undefined })
  expect(find(editor, 'A').attrs.fx).toBe(null)
  expect(selectedImage(editor)?.attrs.name).toBe('A')
})

test('cropping keeps the scale, and resetting brings all of the picture back', () => {
  expect(applyCrop(editor, { t: 0, r: 0, b: 0, l: 10.001 })).toBe(true)
  expect(find(editor, 'A').attrs).toMatchObject({
    width: 360,
    height: 300,
    crop: '{"t":0,"r":0,"b":0,"l":10}',
  })
  applyCrop(editor, { t: 99, r: 0, b: 0, l: 10 })
  expect(find(editor, 'A').attrs.height).toBe(8)
  applyCrop(editor, { t: 0, r: 0, b: 50, l: 10 })
  resetPicture(editor)
  expect(find(editor, 'A').attrs).toMatchObject({ width: 400, crop: null })

  editor.commands.setTextSelection(1)
  expect([applyCrop(editor, { t: 1, r: 0, b: 0, l: 0 }), setLook(editor, {}), resetPicture(editor)]).toEqual([
    false,
    false,
    false,
  ])
})

test('a long job changes the picture that it began with, wherever it has moved', async () => {
  const changed = changePixels(editor, async ({ src }) => {
    other.commands.insertContentAt(0, { type: 'paragraph', content: [image('C')] })
    other.commands.insertContentAt(find(other, 'A').pos, 'more text before it')
    merge()
    select(editor, 'B')
    return `${src}new`
  })
  expect(await changed).toBe(true)
  const old = image('A').attrs.src
  expect(find(editor, 'A').attrs).toMatchObject({ src: `${old}new`, original: old })
  expect(find(editor, 'B').attrs.src).toBe(image('B').attrs.src)
  expect(find(editor, 'C').attrs.src).toBe(image('C').attrs.src)
  expect(selectedImage(editor)?.attrs.name).toBe('B')
})

test.each<[string, () => void]>([
  ['deleted', () => other.commands.deleteRange({ from: find(other, 'A').pos, to: find(other, 'A').pos + 1 })],
  [
    'replaced',
    () => {
      select(other, 'A')
      other.commands.updateAttributes('image', { src: `${PNG}other` })
    },
  ],
])('a long job leaves everything alone when its picture was %s', async (_name, edit) => {
  const before = find(editor, 'B').attrs
  const changed = changePixels(editor, async () => {
    edit()
    merge()
    return `${PNG}new`
  })
  expect(await changed).toBe(false)
  expect(JSON.stringify(editor.getJSON())).not.toContain(`${PNG}new`)
  expect(find(editor, 'B').attrs).toEqual(before)
})

test('compressing writes once, passes over what fails, and counts only what changed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  select(editor, 'B')
  applyCrop(editor, { t: 0, r: 50, b: 0, l: 0 })
  picture.compress = async src => {
    if (src.includes('AAAA')) throw new Error('not a picture')
    return `${src}larger, but without its crop`
  }
  const result = await compressPictures(editor, { ppi: 150, all: true, dropCropped: true })
  expect(result.count).toBe(1)
  expect(result.saved).toBeLessThan(0)
  expect(find(editor, 'B').attrs).toMatchObject({ crop: null, width: 200 })

  expect(await compressPictures(editor, { ppi: 150, all: true, dropCropped: false })).toEqual({
    count: 0,
    saved: 0,
  })
})
