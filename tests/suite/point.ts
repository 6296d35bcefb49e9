// The presentation editor's scenes for the walk through every control.

import type { Page } from 'playwright-core'
import { type DeckData, plantDeck, textOf } from '../../src/renderer/src/point/model'
import { el, slideOf } from '../../src/renderer/src/point/testing/decks'
import type {} from '../../src/renderer/src/point/tools/automation'
import { go, PICTURE, showNew } from './documents'
import { type App, TAB_STRIP } from './walker'

/**
 * Each slide uses the same id 'title', so an id tells an element only within its slide.
 */
const title = (words: string) =>
  el('title', { ph: 'title', x: 80, y: 40, w: 1120, h: 110, text: textOf([words]) })
const ROWS = [
  ['Town', 'Tea'],
  ['South', '12'],
  ['North', '3'],
]

/**
 * The middle slide holds what the scenes choose, a shape and a table, and also a picture, a
 * transition and three animations, which give the controls for these something to act on. The
 * slides around it leave room to move either way.
 */
const DECK: DeckData = {
  theme: 'plain',
  slides: [
    slideOf('first', [title('Report')]),
    slideOf(
      'second',
      [
        title('Sales'),
        el('box', {
          kind: 'shape',
          shape: 'rect',
          x: 90,
          y: 200,
          w: 300,
          h: 140,
          text: textOf(['Good tea']),
        }),
        el('photo', { kind: 'image', x: 130, y: 400, w: 200, h: 200, src: PICTURE }),
        el('table', { kind: 'table', x: 680, y: 180, w: 520, h: 200, table: { rows: ROWS } }),
      ],
      {
        transition: { kind: 'push', opt: 'r', dur: 1 },
        layout: 'titleContent',
        bg: '#eeeeee',
        anims: ['title', 'box', 'photo'].map(id => ({
          id,
          el: id,
          type: 'entr',
          effect: 'wipe',
          opt: 'b',
          start: 'click',
          dur: 0.5,
          delay: 0,
        })),
      },
    ),
    slideOf('third', [title('The end')]),
  ],
}

/**
 * Gives a function for a scene to call later. The id is passed to `evaluate` as an argument,
 * because code run in the page can't see the variables out here.
 */
const select = (id: string) => (page: Page) =>
  page.evaluate(id => {
    const editor = __slidmere!
    // Ends any writing first. Then the slide is changed before the element is chosen, since the
    // ids belong to the second slide, index 1.
    editor.edit(null)
    if (editor.slideIndex() !== 1) editor.goTo(1)
    editor.select([id])
    // A table needs a chosen cell besides, for the commands that work on rows and columns.
    if (id === 'table') editor.tableCell(1, 1)
  }, id)

/**
 * `view('Grayscale')` presses View > Grayscale and then walks the tab of the same name.
 */
const view = (name: string, tab = name) => ({
  name: `the view ${name}`,
  enter: (page: Page) => go(page, 'View', name),
  tabs: [tab],
})

export const POINT: App = {
  kind: 'point',
  // The keys of plain objects are sorted, so that {x, y} and {y, x} give the same text and an undo
  // that restores a deck in another key order counts as complete. Lists keep their order, which is
  // part of the content.
  hooks: () => ({
    content: () =>
      JSON.stringify(globalThis.__slidmere?.deck(), (_name, value) =>
        value?.constructor === Object
          ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => a.localeCompare(b)))
          : value,
      ),
    // The slide's index is included, so going to another slide counts as a change even with
    // nothing chosen.
    selection: () => `${globalThis.__slidmere?.slideIndex()} ${globalThis.__slidmere?.selected()}`,
    undo: () => __slidmere!.cmd('undo'),
  }),
  async open(program, page) {
    await showNew(program, page, 'point', ydoc => plantDeck(ydoc, DECK))
    // The scenes call the editor at once, so its stage has to be there.
    await page.locator('.editing-stage').waitFor()
  },
  scenes: [
    {
      name: 'a shape',
      select: select('box'),
      tabs: [
        'Home',
        'Insert',
        'Draw',
        'Design',
        'Transitions',
        'Animations',
        'Slide Show',
        'Record',
        'Review',
        'View',
        'Help',
        'File',
      ],
      bars: TAB_STRIP,
    },
    { name: 'a table', select: select('table'), tabs: ['Table'] },
    view('Slide Master'),
    view('Handout Master'),
    view('Notes Master'),
    view('Grayscale'),
    view('Black and White'),
  ],
}
