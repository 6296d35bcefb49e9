// Workbooks that open without a question although they are encrypted, made here as Office makes them.
import { expect, test } from 'vitest'
import { sha512 } from './hashes'
import { openedByStandardPassword } from './standardPassword'

const SECTOR = 512
const [FREE, END] = [0xffffffff, 0xfffffffe]
const text = new TextEncoder()
const joined = (...parts: Uint8Array[]) => new Uint8Array(parts.flatMap(part => [...part]))
const number = (n: number) => new Uint8Array(Uint32Array.of(n).buffer)
const base64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))

async function locked(key: Uint8Array, iv: Uint8Array, data: Uint8Array): Promise<Uint8Array> {
  const aes = await crypto.subtle.importKey('raw', key.slice(), 'AES-CBC', false, ['encrypt'])
  const sealed = await crypto.subtle.encrypt({ name: 'AES-CBC', iv: iv.slice(0, 16) }, aes, data.slice())
  return new Uint8Array(sealed, 0, data.length)
}

/** What stands in the two streams of a file with this content, which is a multiple of 16 bytes long. */
async function encrypted(content: Uint8Array): Promise<[string, Uint8Array][]> {
  const salt = new Uint8Array(16).fill(7)
  const secret = new Uint8Array(32).fill(9)
  const password = Uint8Array.from('VelvetSweatshop', letter => letter.charCodeAt(0))
  const wide = new Uint8Array(2 * password.length).map((_, i) => (i % 2 ? 0 : password[i / 2]))
  const start = sha512(joined(salt, wide))
  const sealed = async (purpose: number[], data: Uint8Array) =>
    base64(await locked(sha512(joined(start, Uint8Array.from(purpose))).slice(0, 32), salt, data))
  const proof = await sealed([0xfe, 0xa7, 0xd2, 0x76, 0x3b, 0x4b, 0x9e, 0x79], salt)
  const hashed = await sealed([0xd7, 0xaa, 0x0f, 0x6d, 0x30, 0x61, 0x34, 0x4e], sha512(salt))
  const key = await sealed([0x14, 0x6e, 0x0b, 0xe7, 0xab, 0xac, 0xd0, 0xd6], secret)
  const about = `keyBits="256" hashAlgorithm="SHA512" saltValue="${base64(salt)}"`
  const xml = `<encryption><keyData ${about}/><keyEncryptors><keyEncryptor><encryptedKey spinCount="0" ${about} encryptedVerifierHashInput="${proof}" encryptedVerifierHashValue="${hashed}" encryptedKeyValue="${key}"/></keyEncryptor></keyEncryptors></encryption>`
  const body = new Uint8Array(8 + content.length)
  new DataView(body.buffer).setUint32(0, content.length, true)
  for (let at = 0; at < content.length; at += 4096) {
    const iv = sha512(joined(salt, number(at / 4096)))
    body.set(await locked(secret, iv, content.subarray(at, at + 4096)), 8 + at)
  }
  return [
    ['EncryptionInfo', joined(Uint8Array.of(4, 0, 4, 0, 0x40, 0, 0, 0), text.encode(xml))],
    ['EncryptedPackage', body],
  ]
}

/** A compound file: the sectors of its tables first, then its directory, then the streams. */
function compound(streams: readonly [string, Uint8Array][]): Uint8Array {
  const lengths = streams.map(([, { length }]) => Math.ceil(length / SECTOR))
  const used = 1 + lengths.reduce((sum, length) => sum + length)
  let tables = 0
  let lists = 0
  while (tables * 128 < used + tables + lists) {
    tables++
    lists = Math.ceil(Math.max(0, tables - 109) / 127)
  }
  const file = new Uint8Array(SECTOR * (1 + lists + tables + used))
  const view = new DataView(file.buffer)
  const put = (at: number, value: number) => view.setUint32(at, value, true)
  const sector = (n: number) => SECTOR * (1 + n)
  view.setUint16(30, 9, true)
  for (const [at, value] of [
    [48, lists + tables],
    [60, END],
    [68, lists ? 0 : END],
    [72, lists],
  ])
    put(at, value)
  for (let i = 0; i < 109 + 127 * lists; i++) {
    const [list, place] = [Math.floor((i - 109) / 127), (i - 109) % 127]
    put(i < 109 ? 76 + 4 * i : sector(list) + 4 * place, i < tables ? lists + i : FREE)
  }
  for (let i = 0; i < lists; i++) put(sector(i) + 4 * 127, i + 1 < lists ? i + 1 : END)
  const follow = (n: number, next: number) => put(sector(lists) + 4 * n, next)
  let free = lists + tables
  follow(free++, END)
  streams.forEach(([name, bytes], i) => {
    const entry = sector(lists + tables) + 128 * (i + 1)
    for (let at = 0; at < name.length; at++) file[entry + 2 * at] = name.charCodeAt(at)
    view.setUint16(entry + 64, 2 * name.length + 2, true)
    put(entry + 116, free)
    put(entry + 120, bytes.length)
    file.set(bytes, sector(free))
    for (let left = lengths[i]; left > 0; left--) follow(free++, left > 1 ? free : END)
  })
  return file
}

test.each([100, 7500])('a workbook of %s KB with the standard password is opened', async kilobytes => {
  const content = new Uint8Array(kilobytes * 1024).map((_, i) => (i * 31) >> 5)
  const opened = await openedByStandardPassword(compound(await encrypted(content)))
  expect(opened && Buffer.compare(opened, content)).toBe(0)
})
