// A colleague who opens a workbook in LibreOffice, types in a cell and saves it as XLSX again. With `--convert-to` alone
// there is no window, and what a sheet's view has, as frozen panes, would be lost.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { run } from '../outside'

const xml = (root: string, system: string, text: string) =>
  `<?xml version="1.0" encoding="UTF-8"?><!DOCTYPE ${root} PUBLIC "-//OpenOffice.org//DTD OfficeDocument 1.0//EN" "${system}.dtd">${text}`
const LIBRARY = 'xmlns:library="http://openoffice.org/2000/library" library:name="Standard"'

const MACRO = `Sub Work(source As String, target As String, sheet As String, cell As String, entry As String)
  Dim saving(0) As New com.sun.star.beans.PropertyValue
  Dim book As Object
  saving(0).Name = "FilterName"
  saving(0).Value = "Calc MS Excel 2007 XML"
  book = StarDesktop.loadComponentFromURL(source, "_blank", 0, Array())
  book.getSheets().getByName(sheet).getCellRangeByName(cell).setFormula(entry)
  book.storeToURL(target, saving())
  book.close(True)
  StarDesktop.terminate()
End Sub`

/** Without the mark that it is set up, a profile would get the usual macros in place of this one. */
const PROFILE: Readonly<Record<string, string>> = {
  'registrymodifications.xcu':
    '<?xml version="1.0" encoding="UTF-8"?><oor:items xmlns:oor="http://openoffice.org/2001/registry"><item oor:path="/org.openoffice.Setup/Office"><prop oor:name="ooSetupInstCompleted" oor:op="fuse"><value>true</value></prop></item></oor:items>',
  'basic/script.xlc': xml(
    'library:libraries',
    'libraries',
    `<library:libraries xmlns:library="http://openoffice.org/2000/library"><library:library library:name="Standard" library:link="false"/></library:libraries>`,
  ),
  'basic/Standard/script.xlb': xml(
    'library:library',
    'library',
    `<library:library ${LIBRARY} library:readonly="false" library:passwordprotected="false"><library:element library:name="Colleague"/></library:library>`,
  ),
  'basic/Standard/Colleague.xba': xml(
    'script:module',
    'module',
    `<script:module xmlns:script="http://openoffice.org/2000/script" script:name="Colleague" script:language="StarBasic">${MACRO}</script:module>`,
  ),
}

/** Types the entry into a cell. `folder` takes the settings of the program. */
export async function changeInLibreOffice(
  folder: string,
  path: string,
  saved: string,
  [sheet, cell, entry]: readonly [sheet: string, cell: string, entry: string],
): Promise<void> {
  mkdirSync(join(folder, 'user/basic/Standard'), { recursive: true })
  for (const [name, text] of Object.entries(PROFILE)) writeFileSync(join(folder, 'user', name), text)
  const places = [path, saved].map(place => pathToFileURL(place).href)
  const call = [...places, sheet, cell, entry].map(text => `"${text}"`).join(',')
  const profile = `-env:UserInstallation=${pathToFileURL(folder).href}`
  await run('soffice', [profile, '--headless', `macro:///Standard.Colleague.Work(${call})`])
}
