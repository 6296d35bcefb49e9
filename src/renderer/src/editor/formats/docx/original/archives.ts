// The package of the file, read with other contents or under other names.
import { type Archive, PACKAGE_ROOT, readRelationships, relationshipsPart, signOf } from '../../../../office'
import { MAIN_PART } from '../write/context'

/**
 * Lays new texts over an archive without changing it: a name in `parts` is answered from there,
 * any other by `archive`. `names` and `has` stay as they were, so a name new to the archive could
 * be read but would not be listed.
 */
export function withParts(archive: Archive, parts: ReadonlyMap<string, string>): Archive {
  const contents = new Map([...parts].map(([name, xml]) => [name, new TextEncoder().encode(xml)]))
  return {
    ...archive,
    // Counted in UTF-8 bytes, not characters; `??` lets an empty part keep its size of 0.
    sizeOf: name => contents.get(name)?.length ?? archive.sizeOf(name),
    signOf: name => (contents.has(name) ? signOf(contents.get(name)!) : archive.signOf(name)),
    bytes: name => contents.get(name) ?? archive.bytes(name),
    text: name => parts.get(name) ?? archive.text(name),
  }
}

/** Word on the web calls the text "word/document2.xml". */
export function withUsualMain(archive: Archive): Archive {
  const ties = [...readRelationships(archive, PACKAGE_ROOT).values()]
  const main = ties.find(({ kind }) => kind === 'officeDocument')?.target ?? MAIN_PART
  // With both names present, two parts would share one. Relationship targets are relative to their
  // part's folder, so only a main part directly in `word/` can be renamed without breaking its
  // own.
  if (archive.has(MAIN_PART) || !archive.has(main) || !/^word\/[^/]*$/.test(main)) return archive
  const names = new Map(
    [[main, MAIN_PART]].flatMap(pair => [pair, pair.map(relationshipsPart)]) as [string, string][],
  )
  // Readers ask by the new name, and the archive knows only the former one.
  const before = new Map([...names].map(([was, is]) => [is, was]))
  const was = (name: string) => before.get(name) ?? name
  const renamed: Archive = {
    names: archive.names.map(name => names.get(name) ?? name),
    has: name => archive.has(was(name)),
    sizeOf: name => archive.sizeOf(was(name)),
    signOf: name => archive.signOf(was(name)),
    bytes: name => archive.bytes(was(name)),
    text: name => archive.text(was(name)),
  }
  const naming = [relationshipsPart(PACKAGE_ROOT), '[Content_Types].xml'].filter(archive.has)
  // These parts refer to the text by its path, which has to follow the renaming.
  return withParts(
    renamed,
    new Map(naming.map(name => [name, archive.text(name)!.replaceAll(main, MAIN_PART)])),
  )
}
