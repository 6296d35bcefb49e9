// Makes Yjs write and read short texts faster. Imported for its effect.
//
// Every cell of a workbook is written with its key and the names of its fields, each through a `TextEncoder` and
// back through a `TextDecoder`. In a browser those calls cost more than all else that is done for the cell, and plain
// ASCII needs neither.

import { utf8TextDecoder, utf8TextEncoder } from 'lib0/string'

const SHORT = 32

const encodeInto = utf8TextEncoder.encodeInto.bind(utf8TextEncoder)

utf8TextEncoder.encodeInto = (text: string, bytes: Uint8Array) => {
  const { length } = text
  if (length > SHORT || length > bytes.length) return encodeInto(text, bytes)
  for (let i = 0; i < length; i++) {
    const code = text.charCodeAt(i)
    if (code > 0x7f) return encodeInto(text, bytes)
    bytes[i] = code
  }
  return { read: length, written: length }
}

const decoder = utf8TextDecoder as TextDecoder
const decode = decoder.decode.bind(decoder)

decoder.decode = (bytes, options) => {
  if (!(bytes instanceof Uint8Array) || bytes.length > SHORT) return decode(bytes, options)
  for (const byte of bytes) if (byte > 0x7f) return decode(bytes, options)
  return String.fromCharCode.apply(null, bytes as unknown as number[])
}
