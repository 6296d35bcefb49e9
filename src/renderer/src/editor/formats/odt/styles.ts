// Automatic styles of an OpenDocument text: one for each distinct look, made as the looks are met.

export type OdtFamily = 'paragraph' | 'text' | 'table-cell' | 'table'

const LETTERS: Record<OdtFamily, string> = { paragraph: 'P', text: 'T', 'table-cell': 'C', table: 'B' }

export class OdtStyles {
  private readonly names = new Map<string, string>()

  /** The name of the style with these properties, given as attribute text; '' for none. */
  name(family: OdtFamily, properties: string): string {
    const style = `style:family="${family}"><style:${family}-properties ${properties}/></style:style>`
    let name = this.names.get(style)
    if (!name) {
      name = `${LETTERS[family]}${this.names.size + 1}`
      this.names.set(style, name)
    }
    return name
  }

  toXml(): string {
    return [...this.names].map(([style, name]) => `<style:style style:name="${name}" ${style}`).join('')
  }
}
