// Large sheets in a real page: Find, a filter, edits under lookups, and a long row of steps that move every cell.

import { openBuiltPage } from '../files/builtPage'
import type { Searches, StepResult } from './largeSheetsPage'

/**
 * The page picks sort, insert or undo by i % 3, so 20 steps are seven sorts, seven insertions and
 * six undos. The wanted '20' further down repeats this number and has to change with it.
 */
const STEPS = 20

export async function run(): Promise<{ name: string; value: number; unit: string; wanted: string }[]> {
  const page = await openBuiltPage('tests/bench/largeSheetsPage.ts')
  try {
    const { finds, filter, edits } = await page.call<Searches>('searches')
    // Fills the list that the page keeps between calls; each step works on what the one before
    // left, so they run strictly in turn.
    await page.call('makeList')
    const steps: StepResult[] = []
    for (let i = 0; i < STEPS; i++) steps.push(await page.call<StepResult>('step', i))
    const count = (name: string, value: number, wanted = '') => ({ name, value, unit: '', wanted })
    // A refused step broke off early, so its time would say nothing about the longest one. It
    // still counts for wrong cells and memory: a refusal must leave the list as it was.
    const done = steps.filter(({ isRefused }) => !isRefused)
    return [
      ...Object.entries(finds).map(([what, value]) => ({
        name: `100,000 rows of ten columns: Find ${what}`,
        value,
        unit: 's',
        wanted: 'under 0.5 s',
      })),
      { name: 'a filter by size there', value: filter, unit: 's', wanted: 'under 0.5 s' },
      ...Object.entries(edits).map(([what, value]) => ({
        name: `an edit in a column that ${what} searches`,
        value,
        unit: 'ms',
        wanted: 'under 16 ms',
      })),
      count(
        '500,000 rows of three columns: sorts, inserts and undos that the page survived',
        steps.length,
        '20',
      ),
      count('of them refused for the memory', STEPS - done.length),
      count('of them with a wrong cell afterwards', steps.filter(({ isRight }) => !isRight).length, '0'),
      {
        name: 'the longest of them',
        value: Math.max(...done.map(step => step.seconds)),
        unit: 's',
        wanted: 'under 20 s',
      },
      {
        name: 'the most memory in use after one',
        value: Math.max(...steps.map(step => step.heap)) * 100,
        unit: '%',
        wanted: 'under 90 %',
      },
    ]
  } finally {
    // Runs after a failed call too, so the page does not outlive the bench.
    await page.close()
  }
}
