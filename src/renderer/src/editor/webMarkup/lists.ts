// Lists of other programs: Word's clipboard has paragraphs with their numbers as text, others name the kind of numbers.

const FORMS: Record<string, string> = {
  a: 'lowerLetter.',
  A: 'upperLetter.',
  i: 'lowerRoman.',
  I: 'upperRoman.',
  'lower-alpha': 'lowerLetter.',
  'lower-latin': 'lowerLetter.',
  'upper-alpha': 'upperLetter.',
  'upper-latin': 'upperLetter.',
  'lower-roman': 'lowerRoman.',
  'upper-roman': 'upperRoman.',
  'arabic-indic': 'arabic',
}

/** A list in a list counts 1. 2. 3. too, where the document's own would have letters. */
export function listTypes(body: HTMLElement): void {
  for (const list of body.querySelectorAll<HTMLElement>('ol:not([data-list-style])')) {
    const item = list.querySelector<HTMLElement>(':scope > li')
    const type = list.getAttribute('type') || list.style.listStyleType || item?.style.listStyleType || ''
    const form = Object.hasOwn(FORMS, type) ? FORMS[type] : list.parentElement?.closest('ol') && 'decimal'
    if (form) list.setAttribute('data-list-style', form)
  }
}

interface Item {
  paragraph: HTMLElement
  level: number
  marker: string
}

function itemOf(paragraph: Element | null): Item | null {
  const [, level] = /mso-list:[^;"]*\blevel(\d)/i.exec(paragraph?.getAttribute('style') ?? '') ?? []
  const mark =
    level && paragraph!.querySelector('[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]')
  if (!mark) return null
  return { paragraph: paragraph as HTMLElement, level: Number(level), marker: mark.textContent!.trim() }
}

/** "o" is one of Word's bullets. */
const isNumber = (marker: string) => /^\(?[\p{L}\p{N}]+[.):–-]/u.test(marker)

/** As a form of numbers that the document knows; none for 1. 2. 3. */
function styleOf(marker: string): string | null {
  const [, before, number, after] = /^(\(?)([\p{L}\p{N}]+)([.):–-]*)$/u.exec(marker) ?? []
  if (!number) return null
  const form = /^\d+$/.test(number)
    ? 'decimal'
    : /^[٠-٩]+$/.test(number)
      ? 'hindiNumbers'
      : /^[ivx]+$/.test(number)
        ? 'lowerRoman'
        : /^[IVX]+$/.test(number)
          ? 'upperRoman'
          : /^[a-z]$/.test(number)
            ? 'lowerLetter'
            : /^[A-Z]$/.test(number)
              ? 'upperLetter'
              : number === 'أ'
                ? 'arabicAbjad'
                : null
  return form && `${before}${form}${after}` !== 'decimal.' ? `${before}${form}${after}` : null
}

/** Paragraphs that follow each other become one list, with lists in it for their levels. */
export function listsOfWord(body: HTMLElement): void {
  for (const first of body.querySelectorAll('[style*="mso-list" i]')) {
    let item = first.isConnected ? itemOf(first) : null
    if (!item) continue
    const place = body.ownerDocument.createComment('')
    first.before(place)
    /** The open list of each level. */
    const open: Element[] = []
    while (item) {
      const { paragraph, level, marker } = item
      const next = itemOf(paragraph.nextElementSibling)
      open.length = Math.min(open.length, level)
      const tag = isNumber(marker) ? 'OL' : 'UL'
      if (open.length === level && open[level - 1].tagName !== tag) open.length--
      while (open.length < level) {
        const list = body.ownerDocument.createElement(tag)
        const style = tag === 'OL' && styleOf(marker)
        if (style) list.setAttribute('data-list-style', style)
        const start = Number.parseInt(marker.replace('(', ''), 10)
        if (start > 1) list.setAttribute('start', String(start))
        const around = open.at(-1)
        if (around) (around.lastElementChild ?? around.appendChild(listItem(body))).append(list)
        else place.before(list)
        open.push(list)
      }
      for (const mark of paragraph.querySelectorAll('[style*="mso-list" i]')) mark.remove()
      // The indent was that of the number.
      paragraph.style.removeProperty('margin')
      for (const name of ['margin-left', 'margin-right', 'text-indent']) paragraph.style.removeProperty(name)
      const entry = listItem(body)
      entry.append(paragraph)
      open[level - 1].append(entry)
      item = next
    }
    place.remove()
  }
}

const listItem = (body: HTMLElement) => body.ownerDocument.createElement('li')
