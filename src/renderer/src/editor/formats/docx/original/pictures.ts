// The pictures of a document, told apart by their signs: as an archive signs the same contents.
import { readDataUrl, signOf } from '../../../../office'
import type { NodeJson } from '../../../schema/json'

export class Pictures {
  private readonly signs = new Map<string, string>() // by address
  private bySign: Map<string, Uint8Array> | undefined

  constructor(private readonly doc: NodeJson) {}

  signOf(address: string): string {
    let sign = this.signs.get(address)
    if (sign === undefined) {
      sign = signOf(readDataUrl(address)?.bytes ?? new Uint8Array())
      this.signs.set(address, sign)
    }
    return sign
  }

  withSign(sign: string): Uint8Array | undefined {
    if (!this.bySign) {
      this.bySign = new Map()
      this.collect(this.doc, this.bySign)
    }
    return this.bySign.get(sign)
  }

  private collect({ type, attrs, content = [] }: NodeJson, found: Map<string, Uint8Array>): void {
    const { src, original } = (type === 'image' && (attrs?.was ?? attrs)) || {}
    for (const address of [src, original]) {
      if (typeof address !== 'string' || this.signs.has(address)) continue
      const bytes = readDataUrl(address)?.bytes
      if (!bytes) continue
      const sign = signOf(bytes)
      this.signs.set(address, sign)
      found.set(sign, bytes)
    }
    for (const child of content) this.collect(child, found)
  }
}
