// SHA-1 and SHA-512 at once: a key that is hashed a hundred thousand times cannot wait for the platform each time.

type Bytes = Uint8Array<ArrayBuffer>

function padded(bytes: Uint8Array, block: number): DataView {
  const length = Math.ceil((bytes.length + 1 + block / 8) / block) * block
  const all = new Uint8Array(length)
  all.set(bytes)
  all[bytes.length] = 0x80
  const view = new DataView(all.buffer)
  view.setUint32(length - 8, Math.floor(bytes.length / 2 ** 29))
  view.setUint32(length - 4, bytes.length << 3)
  return view
}

export function sha1(bytes: Uint8Array): Bytes {
  const view = padded(bytes, 64)
  const state = [0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476, 0xc3d2e1f0]
  const words = new Int32Array(80)
  for (let at = 0; at < view.byteLength; at += 64) {
    for (let i = 0; i < 80; i++) {
      const mixed = words[i - 3] ^ words[i - 8] ^ words[i - 14] ^ words[i - 16]
      words[i] = i < 16 ? view.getInt32(at + 4 * i) : (mixed << 1) | (mixed >>> 31)
    }
    let [a, b, c, d, e] = state
    for (let i = 0; i < 80; i++) {
      const [f, k] =
        i < 20
          ? [(b & c) | (~b & d), 0x5a827999]
          : i < 40
            ? [b ^ c ^ d, 0x6ed9eba1]
            : i < 60
              ? [(b & c) | (b & d) | (c & d), 0x8f1bbcdc]
              : [b ^ c ^ d, 0xca62c1d6]
      const next = (((a << 5) | (a >>> 27)) + f + e + k + words[i]) | 0
      ;[e, d, c, b, a] = [d, c, (b << 30) | (b >>> 2), a, next]
    }
    ;[a, b, c, d, e].forEach((each, i) => {
      state[i] = (state[i] + each) | 0
    })
  }
  const result = new DataView(new ArrayBuffer(20))
  state.forEach((word, i) => void result.setInt32(4 * i, word))
  return new Uint8Array(result.buffer)
}

/** The first 64 bits behind the point of the roots of the first primes, in two halves each. */
function rootsOfPrimes(count: number, power: 2n | 3n): Int32Array {
  const halves = new Int32Array(2 * count)
  for (let n = 2, i = 0; i < count; n++) {
    if (Array.from({ length: n - 2 }, (_, d) => n % (d + 2)).includes(0)) continue
    const wanted = BigInt(n) << (64n * power)
    let root = 0n
    for (let bit = 1n << 70n; bit; bit >>= 1n) if ((root + bit) ** power <= wanted) root += bit
    halves[2 * i] = Number(BigInt.asIntN(32, root >> 32n))
    halves[2 * i + 1] = Number(BigInt.asIntN(32, root))
    i++
  }
  return halves
}

const ROUNDS = 80
let constants: Int32Array | undefined
let start: Int32Array | undefined
const words = new Int32Array(2 * ROUNDS)
const TWO_32 = 2 ** 32

/** Numbers of 64 bits stand in two halves, the higher one first. */
export function sha512(bytes: Uint8Array): Bytes {
  constants ??= rootsOfPrimes(ROUNDS, 3n)
  start ??= rootsOfPrimes(8, 2n)
  const view = padded(bytes, 128)
  const state = Int32Array.from(start)
  for (let at = 0; at < view.byteLength; at += 128) {
    for (let i = 0; i < 32; i++) words[i] = view.getInt32(at + 4 * i)
    for (let i = 32; i < 2 * ROUNDS; i += 2) {
      const [h, l] = [words[i - 30], words[i - 29]]
      const h0 = ((h >>> 1) | (l << 31)) ^ ((h >>> 8) | (l << 24)) ^ (h >>> 7)
      const l0 = ((l >>> 1) | (h << 31)) ^ ((l >>> 8) | (h << 24)) ^ ((l >>> 7) | (h << 25))
      const [u, v] = [words[i - 4], words[i - 3]]
      const h1 = ((u >>> 19) | (v << 13)) ^ ((v >>> 29) | (u << 3)) ^ (u >>> 6)
      const l1 = ((v >>> 19) | (u << 13)) ^ ((u >>> 29) | (v << 3)) ^ ((v >>> 6) | (u << 26))
      const low = (l0 >>> 0) + (l1 >>> 0) + (words[i - 13] >>> 0) + (words[i - 31] >>> 0)
      words[i] = h0 + h1 + words[i - 14] + words[i - 32] + Math.floor(low / TWO_32)
      words[i + 1] = low
    }
    let [ah, al, bh, bl, ch, cl, dh, dl, eh, el, fh, fl, gh, gl, hh, hl] = state
    for (let i = 0; i < 2 * ROUNDS; i += 2) {
      const e1 = ((eh >>> 14) | (el << 18)) ^ ((eh >>> 18) | (el << 14)) ^ ((el >>> 9) | (eh << 23))
      const e2 = ((el >>> 14) | (eh << 18)) ^ ((el >>> 18) | (eh << 14)) ^ ((eh >>> 9) | (el << 23))
      const [ch1, ch2] = [(eh & fh) ^ (~eh & gh), (el & fl) ^ (~el & gl)]
      const lowT = (hl >>> 0) + (e2 >>> 0) + (ch2 >>> 0) + (constants[i + 1] >>> 0) + (words[i + 1] >>> 0)
      const th = (hh + e1 + ch1 + constants[i] + words[i] + Math.floor(lowT / TWO_32)) | 0
      const tl = lowT | 0
      const a1 = ((ah >>> 28) | (al << 4)) ^ ((al >>> 2) | (ah << 30)) ^ ((al >>> 7) | (ah << 25))
      const a2 = ((al >>> 28) | (ah << 4)) ^ ((ah >>> 2) | (al << 30)) ^ ((ah >>> 7) | (al << 25))
      const [m1, m2] = [(ah & bh) ^ (ah & ch) ^ (bh & ch), (al & bl) ^ (al & cl) ^ (bl & cl)]
      ;[hh, hl, gh, gl, fh, fl] = [gh, gl, fh, fl, eh, el]
      const lowE = (dl >>> 0) + (tl >>> 0)
      eh = (dh + th + Math.floor(lowE / TWO_32)) | 0
      el = lowE | 0
      ;[dh, dl, ch, cl, bh, bl] = [ch, cl, bh, bl, ah, al]
      const lowA = (tl >>> 0) + (a2 >>> 0) + (m2 >>> 0)
      ah = (th + a1 + m1 + Math.floor(lowA / TWO_32)) | 0
      al = lowA | 0
    }
    const added = [ah, al, bh, bl, ch, cl, dh, dl, eh, el, fh, fl, gh, gl, hh, hl]
    for (let i = 0; i < 16; i += 2) {
      const low = (state[i + 1] >>> 0) + (added[i + 1] >>> 0)
      state[i] += added[i] + Math.floor(low / TWO_32)
      state[i + 1] = low
    }
  }
  const result = new DataView(new ArrayBuffer(64))
  state.forEach((word, i) => void result.setInt32(4 * i, word))
  return new Uint8Array(result.buffer)
}
