// Testing: letters of one width, where there is no page to measure them, or one that only looks so.

/** Of text in the usual size of cells. */
const WIDTH = 7
const USUAL_SIZE = 44 / 3

class Ruler {
  font = ''

  measureText(text: string) {
    const size = Number(/([\d.]+)px/.exec(this.font)?.[1] ?? USUAL_SIZE)
    return { width: WIDTH * text.length * Math.max(1, Math.round(size / USUAL_SIZE)) }
  }
}

globalThis.OffscreenCanvas = class {
  getContext = () => new Ruler()
} as never
