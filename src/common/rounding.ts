// Rounding numbers as they read: 26.825 becomes 26.83, though the number that the machine keeps for it lies a little below.

/** A number without what binary fractions add to it: 2.675 and not 2.67499999999999982. */
export function near(value: number): number {
  return Number.isInteger(value) ? value : Number(value.toPrecision(15))
}

/** The number with its decimal point moved, exactly as it is written. */
function shiftPoint(value: number, places: number): number {
  const [digits, exponent = '0'] = String(value).split('e')
  return Number(`${digits}e${Number(exponent) + places}`)
}

export function roundTo(value: number, digits: number, how: (size: number) => number = Math.round): number {
  const places = Math.max(-310, Math.min(310, Math.trunc(digits)))
  const moved = shiftPoint(Math.abs(near(value)), places)
  if (!Number.isFinite(moved)) return value // more digits than the number has
  return Math.sign(value) * shiftPoint(how(near(moved)), -places)
}
