// Saving into the presentation that a deck came from: what nobody changed goes back as it came.
import { type Archive, openWhole, signedAddress, signOf } from '../../../../office'
import { packPptx } from '../write'
import type { PptxFile, PptxInput } from '../write/context'
import { misread } from './check'
import { lostSlides } from './losses'
import { PackagePatch } from './package'
import { openRecord } from './record'
import { relaid } from './relaid'
import { Unpatchable } from './unpatchable'

/** Writes into the kept file what was changed; where there is none, or no sound way, the whole file anew. */
export async function savedPptx(input: PptxInput): Promise<PptxFile> {
  const { parts, original, asRead } = input.carried ?? {}
  const signs = new Map([...(input.decoded ?? [])].map(([key, { bytes }]) => [key, signOf(bytes)]))
  const signed = (address: string) => (signs.has(address) ? `#${signs.get(address)}` : signedAddress(address))
  if (!parts || !original || !asRead || !input.plain) return packPptx(input, undefined, signed)
  const held = new Map([...signs].map(([key, sign]) => [sign, input.decoded!.get(key)!.bytes]))
  const contentOf = (sign: string) => {
    if (!held.has(sign)) throw new Unpatchable('a picture is missing')
    return held.get(sign)
  }
  let file: Archive | undefined
  let cut: string[] = []
  try {
    const kept = openWhole({ parts, original }, contentOf, new Uint8Array())
    file = kept.archive
    cut = kept.gone
    const patched = await patchedPptx(input, file, asRead, signed)
    return { ...patched, gone: [...cut, ...(patched.gone ?? [])] }
  } catch (error) {
    console.warn('[save presentation] written anew:', error)
  }
  const anew = packPptx(input, file, signed)
  return { ...anew, gone: file && [...cut, ...(anew.gone ?? []), ...lostSlides(file, anew.bytes)] }
}

/** Fails with `Unpatchable` where the whole file is to be written anew. */
export async function patchedPptx(
  input: PptxInput,
  file: Archive,
  asRead: Uint8Array,
  signed = signedAddress,
): Promise<PptxFile> {
  const record = openRecord(asRead)
  if (!record) throw new Unpatchable('no record')
  const read = await relaid(record, file, input)
  const write = (anew?: ReadonlySet<string>) => new PackagePatch(input, file, read, signed, anew).written()
  const written = write()
  const wrong = await misread(written, input.plain ?? input.deck, file, read)
  return wrong.size ? write(wrong) : written
}
