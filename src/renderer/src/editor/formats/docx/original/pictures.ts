// The pictures of a document, told apart by their signs: as an archive signs the same contents.
import { readDataUrl, signOf } from '../../../../office'
import type { NodeJson } from '../../../schema/json'

export class Pictures {
  private readonly signs = new Map<string, string>() // by address
  private bySign: Map<string, Uint8Array> | undefined
  /** Whether one was asked for that the document no longer has. */
  lacksAny = false

  constructor(private readonly doc: NodeJson) {}

  private signOf(address: string): string {
    let sign = this.signs.get(address)
    if (sign === undefined) {
      sign = signOf(readDataUrl(address)?.bytes ?? new Uint8Array())
      this.signs.set(address, sign)
    }
    return sign
  }

  /** The address that stands for one in readings of the file. */
  readonly signedAddress = (address: string): string => `#${this.signOf(address)}`

  withSign(sign: string): Uint8Array | undefined {
    if (!this.bySign) {
      this.bySign = new Map()
      this.collect(this.doc, this.bySign)
    }
    const bytes = this.bySign.get(sign)
    this.lacksAny ||= !bytes
    return bytes
  }

  private collect({ type, attrs, content = [] }: NodeJson, found: Map<string, Uint8Array>): void {
    const { src, original } = (type === 'image' && (attrs?.was ?? attrs)) || {}
    for (const address of [src, original]) {
      const bytes = typeof address === 'string' && readDataUrl(address)?.bytes
      if (bytes) found.set(this.signOf(address), bytes)
    }
    for (const child of content) this.collect(child, found)
  }
}
