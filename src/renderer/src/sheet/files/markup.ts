// Markup: elements of the XML and HTML formats as text, and lists in which equal ones share a number.

export { type Attributes, attributesXml, tag, tagIfAny, textTag } from '../../office'

/** Texts by the number of their first use. */
export class Numbered {
  private readonly numbers = new Map<string, number>()

  constructor(...first: string[]) {
    for (const text of first) this.of(text)
  }

  of(text: string): number {
    let number = this.numbers.get(text)
    if (number === undefined) {
      number = this.numbers.size
      this.numbers.set(text, number)
    }
    return number
  }

  get all(): string[] {
    return [...this.numbers.keys()]
  }
}

/** Works `make` out once for all values that are alike: each cell has a style record of its own. */
export function onceForAlike<Value, Result>(make: (value: Value) => Result): (value: Value) => Result {
  const known = new Map<string, Result>()
  return value => {
    const text = JSON.stringify(value)
    if (!known.has(text)) known.set(text, make(value))
    return known.get(text)!
  }
}
