// A large workbook for measurements, and what LibreOffice needs to open and calculate it.

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Typed } from '../../src/renderer/src/sheet/testing/books'
import { workbookFile } from '../../src/renderer/src/sheet/testing/reference/libreOffice'
import { runSync } from '../outside'

export const ROWS = 20_000
/** The column of the formulas. */
export const FORMULAS = 9
export const WORDS = ['قلم', 'دفتر', 'كتاب', 'ورق', 'pen', 'book', 'ink']

/** 180,000 values in nine columns, and a formula at the end of each row, of five kinds. */
export function largeSheet(): Typed[][] {
  return Array.from({ length: ROWS }, (_, r) => {
    const n = r + 1
    const values: Typed[] = Array.from({ length: 8 }, (__, c) => ((r * 7919 + c * 104_729) % 1000) / 4)
    const formulas = [
      `=A${n}*B${n}+C${n}`,
      `=SUM(A${n}:H${n})`,
      `=IF(A${n}>100,D${n},ROUND(E${n}/3,2))`,
      `=VLOOKUP(A${n},$B$1:$D$200,3,TRUE)`,
      `=I${n}&"-"&TEXT(F${n},"0.0")`,
    ]
    return [...values, WORDS[r % WORDS.length], formulas[r % formulas.length]]
  })
}

export const median = (times: number[]): number => times.sort((a, b) => a - b)[times.length >> 1]

/** Seconds of processor time: on a machine that is busy otherwise the clock says little. */
export async function processorTime(act: () => unknown): Promise<number> {
  const started = process.cpuUsage()
  await act()
  const { user, system } = process.cpuUsage(started)
  return (user + system) / 1e6
}

/** What is wanted of opening and calculating it, with LibreOffice's own processor time where that is installed. */
export function wantedOfOpening(): string {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const timeOf = (name: string, content: Uint8Array) => {
    const path = join(folder, name)
    writeFileSync(path, content)
    const profile = `-env:UserInstallation=file://${folder}/profile`
    // To a text file: then nothing but opening and calculating takes time.
    const args = ['soffice', profile, '--headless', '--convert-to', 'csv', '--outdir', `${folder}/out`, path]
    const command = '"$@" >/dev/null 2>&1 && times'
    const times = runSync('bash', ['-c', command, 'bash', ...args])
    // The second line is that of the programs which the shell started.
    const parts = times.split('\n')[1].matchAll(/(\d+)m([\d.]+)s/g)
    return [...parts].reduce((sum, [, minutes, seconds]) => sum + Number(minutes) * 60 + Number(seconds), 0)
  }
  try {
    const empty = workbookFile([[1]])
    timeOf('first.xlsx', empty) // makes the profile
    const start = median(['a.xlsx', 'b.xlsx', 'c.xlsx'].map(name => timeOf(name, empty)))
    const file = workbookFile(largeSheet(), 'single')
    const whole = median(['d.xlsx', 'e.xlsx', 'f.xlsx'].map(name => timeOf(name, file)))
    const peer = `${whole.toFixed(1)} s, ${start.toFixed(1)} of them its start`
    return `under ${(whole / 1.5).toFixed(2)} s, 1.5 times as fast as LibreOffice: ${peer}`
  } catch {
    return 'under 2.3 s' // not installed on this machine
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
