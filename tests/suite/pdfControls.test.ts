// Every control of the PDF editor; and, as its window is the lightest, that the walk finds what it looks for.

import { expect, test } from 'vitest'
import { testEveryControl } from './everyControl'
import { PDF } from './pdf'

const walker = testEveryControl(PDF)

function addFaultyBar(): void {
  const bar = document.body.appendChild(Object.assign(document.createElement('div'), { id: 'faulty' }))
  const presses = {
    Dead: () => undefined,
    Broken: () => {
      bar.title = 'pressed'
      throw new Error('on purpose')
    },
    Foreign: () => bar.append('كلام بلا ترجمة'),
  }
  for (const [textContent, onclick] of Object.entries(presses))
    bar.append(Object.assign(document.createElement('button'), { textContent, onclick }))
}

test('the walk finds a dead button, one that throws, and Arabic left over', async () => {
  const faults = await walker().walk(
    { name: 'faults', enter: page => page.evaluate(addFaultyBar), tabs: [], bars: { Bar: '#faulty' } },
    1000,
  )
  // Before the dead button is given up its neighbours are tried, so the broken one throws there too.
  expect(faults.filter(fault => !fault.startsWith('Bar > Dead: throws'))).toEqual([
    'Bar > Dead: does nothing',
    expect.stringMatching(/^Bar > Broken: throws Error: on purpose/),
    expect.stringMatching(/^Bar > Foreign: shows "كلام بلا ترجمة"/),
  ])
})
