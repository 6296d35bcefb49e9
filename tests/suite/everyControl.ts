// The tests that each app's file runs: a walk for each scene, and no tab left out.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Program, startProgram } from '../program'
import { type App, Walker } from './walker'

/** Hundreds of presses, on a computer that may have much else to do. */
const SCENE_MS = 1_500_000

/** Gives the walker, for further tests. */
export function testEveryControl(app: App): () => Walker {
  let program: Program
  let walker: Walker

  beforeAll(async () => {
    program = await startProgram({ args: [`--app=${app.kind}`] })
    walker = await Walker.start(program, await program.window(app.kind), app)
  })
  afterAll(() => program?.stop())

  for (const scene of app.scenes)
    test(`every control does its work, in English, with ${scene.name}`, { timeout: SCENE_MS }, async () => {
      expect(await walker.walk(scene)).toEqual([])
    })

  test('every tab that appeared has a scene', () => {
    const walked = app.scenes.flatMap(({ tabs }) => tabs)
    expect([...walker.tabsSeen].filter(tab => !walked.includes(tab))).toEqual([])
  })

  return () => walker
}
