// Videos of presentations: exported through the dialogs, and read by outside programs.
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { runSync } from '../outside'
import type { Program } from '../program'
import { command } from './decks'

/** Answers the file's path once the progress is on screen. */
export async function startExport(
  program: Program,
  page: Page,
  name: string,
  quality: string,
): Promise<string> {
  const path = join(program.folder, name)
  program.answer({ kind: 'save', answer: path })
  await command(page, 'exportVideo')
  await page.locator('.modal select').first().selectOption(quality)
  await page.locator('.modal .primary').click()
  await page.locator('.video-progress').waitFor()
  return path
}

export const probe = (path: string): Record<string, unknown>[] =>
  JSON.parse(runSync('ffprobe', ['-v', 'error', '-show_streams', '-of', 'json', path])).streams

/** The times of a filter's notes under one key. */
function notes(graph: string, key: string): number[] {
  const asked = ['-show_entries', `frame_tags=${key}`, '-of', 'default=nw=1:nk=1']
  return runSync('ffprobe', ['-v', 'error', '-f', 'lavfi', graph, ...asked])
    .split('\n')
    .filter(Boolean)
    .map(Number)
}

/** What lies between the silences, in seconds. The video begins with one. */
export function loudStretches(path: string): { from: number; to: number }[] {
  const graph = `amovie=${path},silencedetect=d=0.25`
  const silences = notes(graph, 'lavfi.silence_start')
  return notes(graph, 'lavfi.silence_end').map((from, i) => ({ from, to: silences[i + 1] ?? Infinity }))
}

/** The times of the pictures that differ from the one before. */
export function changes(path: string): number[] {
  const asked = ['-show_entries', 'frame=pts_time', '-of', 'default=nw=1:nk=1']
  const graph = `movie=${path},mpdecimate=hi=2000`
  return runSync('ffprobe', ['-v', 'error', '-f', 'lavfi', graph, ...asked])
    .trim()
    .split('\n')
    .map(Number)
}
