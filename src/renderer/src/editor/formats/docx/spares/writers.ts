// Who has saved a file since it was written here.
import type { Archive, PackageWriter } from '../../../../office'

const STYLES_PART = 'word/styles.xml'

/** Word lists the styles that it knows in each file that it saves. LibreOffice keeps the list, and adds none. */
const STYLES_OF_WORD = /<w:latentStyles\b(?:[^>]*\/>|.*?<\/w:latentStyles>)/s

/** So that the list tells of Word again once it has saved the file after this program. */
export function withoutWordsStyles(pack: PackageWriter): void {
  const styles = pack.text(STYLES_PART)
  if (styles?.includes('<w:latentStyles')) pack.rewrite(STYLES_PART, styles.replace(STYLES_OF_WORD, ''))
}

/** Word may have changed what it shows as before: rules, passwords, settings. */
export const isOfLibreOfficeAlone = (archive: Archive): boolean =>
  /<Application>LibreOffice/.test(archive.text('docProps/app.xml') ?? '') &&
  !archive.text(STYLES_PART)?.includes('<w:latentStyles')
