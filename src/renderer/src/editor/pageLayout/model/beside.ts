// Pictures around which text runs: where each of them comes to stand among those before it on its page.

/** As its block alone would have it, margins included. Lengths are page px. */
export interface PictureBeside {
  side: 'left' | 'right'
  top: number // below the top of its block
  height: number
  indent: number // of its paragraph on that side
  width: number
}

export interface StandingPicture {
  side: 'left' | 'right'
  top: number
  bottom: number
  reach: number // from its side into the page
}

const ROUNDING = 0.5

/** Adds those of a block that begins at `y`, as browsers do: never above an earlier one, and below it without room. */
export function standBeside(
  standing: readonly StandingPicture[],
  pictures: readonly PictureBeside[],
  y: number,
  textW: number,
): StandingPicture[] {
  const all = [...standing]
  for (const { side, top, height, indent, width } of pictures) {
    let at = Math.max(y + top, ...all.map(other => other.top))
    for (;;) {
      const others = all.filter(({ bottom }) => bottom > at + ROUNDING)
      const reachOn = (own: boolean) =>
        Math.max(0, ...others.filter(other => (other.side === side) === own).map(other => other.reach))
      const reach = Math.max(indent, reachOn(true)) + width
      if (!others.length || reach + reachOn(false) <= textW + ROUNDING) {
        all.push({ side, top: at, bottom: at + height, reach })
        break
      }
      at = Math.min(...others.map(({ bottom }) => bottom))
    }
  }
  return all
}

export const lowest = (standing: readonly StandingPicture[]): number =>
  Math.max(0, ...standing.map(({ bottom }) => bottom))
