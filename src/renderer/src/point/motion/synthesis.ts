// The voices that the built-in sounds are made of. Times are seconds after the sound's start.

export interface Output {
  context: BaseAudioContext
  into: AudioNode
  /**
   * On the context's own clock. Each voice adds its own start to it, so one sound can be scheduled
   * live or from 0 when rendered.
   */
  t0: number
}
export type Voice = (output: Output) => void

/** In Hz; a pair glides from the first to the second. */
type Pitch = number | readonly [number, number]

const SILENT = 0.0001 // an exponential ramp cannot reach 0
/**
 * Sources run this much past their envelope, so that they are cut off only once the gain is down
 * at its floor.
 */
const TAIL = 0.05

function glide(frequency: AudioParam, pitch: Pitch, at: number, len: number): void {
  frequency.setValueAtTime(typeof pitch === 'number' ? pitch : pitch[0], at)
  // The ramp starts from the value set just before it; without that event it would have no fixed
  // starting moment. Both pitches must be above 0, as an exponential ramp requires.
  if (typeof pitch !== 'number') frequency.exponentialRampToValueAtTime(pitch[1], at + len)
}

/**
 * Rises from near silence to `volume` and falls back by `len`. `attack` has to be shorter than
 * `len`, or the two ramps would be out of order. The node is already joined to the output, so a
 * caller only connects its source to it.
 */
function envelope({ context, into }: Output, at: number, attack: number, len: number, volume: number) {
  const node = context.createGain()
  node.gain.setValueAtTime(SILENT, at)
  node.gain.exponentialRampToValueAtTime(volume, at + attack)
  node.gain.exponentialRampToValueAtTime(SILENT, at + len)
  node.connect(into)
  return node
}

function run(source: AudioScheduledSourceNode, at: number, len: number): void {
  source.start(at)
  source.stop(at + len + TAIL)
}

/**
 * White noise between -1 and 1, new on each call. It is not looped, so `secs` must cover the whole
 * time that the source runs.
 */
function noise(context: BaseAudioContext, secs: number): AudioBufferSourceNode {
  const buffer = context.createBuffer(1, Math.ceil(context.sampleRate * secs), context.sampleRate)
  const samples = buffer.getChannelData(0)
  for (let index = 0; index < samples.length; index++) samples[index] = Math.random() * 2 - 1
  return new AudioBufferSourceNode(context, { buffer })
}

export const tone =
  (type: OscillatorType, pitch: Pitch, start: number, len: number, volume: number): Voice =>
  output => {
    const at = output.t0 + start
    const oscillator = new OscillatorNode(output.context, { type })
    glide(oscillator.frequency, pitch, at, len)
    oscillator.connect(envelope(output, at, 0.01, len, volume))
    run(oscillator, at, len)
  }

export const burst =
  (type: BiquadFilterType, pitch: Pitch, Q: number, start: number, len: number, volume: number): Voice =>
  output => {
    const at = output.t0 + start
    const source = noise(output.context, len + TAIL)
    const filter = new BiquadFilterNode(output.context, { type, Q })
    glide(filter.frequency, pitch, at, len)
    // The attack is 0.02 s, but a third of any burst shorter than 0.06 s: one of 0.03 s rises for
    // 0.01 s and keeps 0.02 s to fade.
    source.connect(filter).connect(envelope(output, at, Math.min(0.02, len / 3), len, volume))
    run(source, at, len)
  }

/** A mains hum that trembles. */
export const hum: Voice = ({ context, into, t0 }) => {
  const level = context.createGain()
  level.gain.setValueAtTime(0.15, t0)
  level.gain.linearRampToValueAtTime(SILENT, t0 + 1.1)
  const buzz = new OscillatorNode(context, { type: 'sawtooth', frequency: 110 })
  const tremolo = new OscillatorNode(context, { frequency: 18 })
  buzz.connect(level).connect(into)
  // A signal connected to a parameter is added to its scheduled value. At the start the gain
  // therefore swings 0.12 either way around 0.15, from 0.03 to 0.27, 18 times a second.
  tremolo.connect(new GainNode(context, { gain: 0.12 })).connect(level.gain)
  run(buzz, t0, 1.1)
  run(tremolo, t0, 1.1)
}
