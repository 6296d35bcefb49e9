// Predictors: what a compressed stream's rows were written as differences of.

interface PredictorSettings {
  predictor: number // 2: TIFF; 10 to 15: PNG, whose rows say themselves how they were written
  colors: number
  bits: number
  columns: number
}

/**
 * With any other predictor the caller gets its own array back, not a copy.
 */
export function undoPredictor(data: Uint8Array, settings: PredictorSettings): Uint8Array {
  if (settings.predictor >= 10) return undoPng(data, settings)
  return settings.predictor === 2 ? undoTiff(data, settings) : data
}

function undoPng(data: Uint8Array, { colors, bits, columns }: PredictorSettings): Uint8Array {
  // Distance in bytes to the same colour of the pixel before; at least 1, as several small pixels
  // may share a byte.
  const pixel = Math.max(1, (colors * bits) >> 3)
  // Rounded up to whole bytes. In the data each row has one more byte in front, which names its
  // kind.
  const row = (colors * bits * columns + 7) >> 3
  const out = new Uint8Array(Math.ceil(data.length / (row + 1)) * row)
  let end = 0
  for (let at = 0; at < data.length; at += row + 1) {
    const kind = data[at]!
    const start = end
    for (const byte of data.subarray(at + 1, at + 1 + row)) {
      const i = end - start
      // Neighbours outside the picture count as 0: before the first pixel, and above the first
      // row.
      const left = i >= pixel ? out[end - pixel]! : 0
      const up = start ? out[end - row]! : 0
      const corner = start && i >= pixel ? out[end - row - pixel]! : 0
      // The byte array keeps the sum modulo 256, so 250 and 10 give 4.
      out[end++] = byte + guess(kind, left, up, corner)
    }
  }
  return out.subarray(0, end)
}

function guess(kind: number, left: number, up: number, corner: number): number {
  if (kind === 1) return left
  if (kind === 2) return up
  if (kind === 3) return (left + up) >> 1
  if (kind !== 4) return 0
  // With left 10, up 20 and corner 12 the sum is 18; up is nearest, at 2. Ties go to left, then to
  // up.
  const sum = left + up - corner
  const [toLeft, toUp, toCorner] = [Math.abs(sum - left), Math.abs(sum - up), Math.abs(sum - corner)]
  return toLeft <= toUp && toLeft <= toCorner ? left : toUp <= toCorner ? up : corner
}

function undoTiff(data: Uint8Array, { colors, bits, columns }: PredictorSettings): Uint8Array {
  const out = data.slice()
  const row = (colors * bits * columns + 7) >> 3
  const values = colors * columns
  const mask = 2 ** bits - 1
  for (let start = 0; start < out.length; start += row) {
    const read = (n: number): number => {
      if (bits === 16) return (out[start + 2 * n]! << 8) | out[start + 2 * n + 1]!
      // Values are packed from the highest bit: with 4 bits, value 3 is the lower half of the
      // row's second byte.
      return (out[start + ((n * bits) >> 3)]! >> (8 - bits - ((n * bits) & 7))) & mask
    }
    const write = (n: number, value: number) => {
      if (bits === 16) {
        out[start + 2 * n] = value >> 8
        out[start + 2 * n + 1] = value
        return
      }
      const shift = 8 - bits - ((n * bits) & 7)
      const at = start + ((n * bits) >> 3)
      // Clears only this value's bits, since others share the byte.
      out[at] = (out[at]! & ~(mask << shift)) | (value << shift)
    }
    // Must run from left to right: each difference needs the restored value of the same colour
    // before it.
    for (let n = colors; n < values; n++) write(n, (read(n) + read(n - colors)) & mask)
  }
  return out
}
