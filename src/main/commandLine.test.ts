/*
 * Checks both uses of a command line, choosing an app and naming files, on plain lists of
 * arguments.
 */
import { expect, test } from 'vitest'
import { absoluteArgs, appFromArgs, filesFromArgs, kindOfFile } from './commandLine'

// In the fourth row the switch is dropped, notes.md belongs to no app, and B.VELTSLIDE matches in
// capitals too, so 'point' comes before the PDF.
test.each([
  ['nothing asked', [], null],
  ['the spreadsheet before all others', ['--app=point', '--app=sheet'], 'sheet'],
  ['a switch before a file', ['a.pptx', '--app=pdf'], 'pdf'],
  ['the first file', ['--x', 'notes.md', 'B.VELTSLIDE', 'a.pdf'], 'point'],
  ['an app that is none', ['--app=mail'], null],
])('appFromArgs: %s', (_name, args, app) => {
  expect(appFromArgs(args)).toBe(app)
})

test('files of a command line stand in its folder, and each has its app', () => {
  const args = ['a.dodo', '-x.pdf', 'b.docx', '/c/d.CSV', 'file:///e%20f.pdf', 'file://other/g.pdf']
  expect(filesFromArgs(absoluteArgs(args, '/home/me'))).toEqual([
    '/home/me/a.dodo',
    '/home/me/b.docx',
    '/c/d.CSV',
    '/e f.pdf',
    'file://other/g.pdf',
  ])
  expect(['a.xls', 'a.ppsx', 'a.PDF', 'a.docx', 'a.ods', 'a.md'].map(kindOfFile)).toEqual([
    'sheet',
    'point',
    'pdf',
    'word',
    'sheet',
    null,
  ])
})
