// How well one colour can be read on another, by the formulas of WCAG 2.0.

/** From 0 to 1. Whatever is not six hexadecimal digits counts as white. */
export function luminance(color: string): number {
  const digits = /^#?([\da-f]{6})$/i.exec(color.trim())?.[1]
  if (!digits) return 1
  const [red, green, blue] = digits
    .match(/../g)!
    .map(pair => Number.parseInt(pair, 16) / 255)
    .map(v => (v <= 0.03928 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4))
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** From 1 to 21. */
export function contrast(one: string, other: string): number {
  const [a, b] = [luminance(one), luminance(other)]
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05)
}
