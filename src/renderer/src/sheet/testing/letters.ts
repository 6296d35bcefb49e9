// Testing: letters of one width, where there is no page to measure them, or one that only looks so.

globalThis.OffscreenCanvas = class {
  getContext = () => ({ font: '', measureText: (text: string) => ({ width: 7 * text.length }) })
} as never
