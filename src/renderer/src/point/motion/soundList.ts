// The built-in transition sounds. None is a recording: each is synthesised when it is needed.

import { burst, hum, tone, type Voice } from './synthesis'

export interface Sound {
  id: string
  label: string
  en?: string
  /**
   * In seconds. Rendering to samples stops 0.2 s after this, so voices may run slightly past it
   * but not further; live playing doesn't read it.
   */
  secs: number
  /**
   * A function, so that the random sounds draw new values each time they are played or rendered.
   */
  voices: () => Voice[]
}

const times = (count: number, voice: (index: number) => Voice) =>
  Array.from({ length: count }, (_, index) => voice(index))
const between = (from: number, to: number) => from + (to - from) * Math.random()

export const SOUNDS: readonly Sound[] = [
  {
    id: 'applause',
    label: 'تصفيق',
    secs: 2.2,
    // Ninety short claps at random moments. The latest can start just before 1.9 s and last 0.1 s,
    // so all are over by 2 s, inside the 2.2 s.
    voices: () =>
      times(90, () =>
        burst('bandpass', between(1200, 3700), 1.2, between(0, 1.9), between(0.05, 0.1), between(0.25, 0.55)),
      ),
  },
  {
    id: 'arrow',
    label: 'سهم',
    secs: 0.6,
    voices: () => [burst('bandpass', [3000, 600], 2, 0, 0.35, 0.6), tone('sine', [140, 60], 0.33, 0.2, 0.7)],
  },
  { id: 'breeze', label: 'نسيم', secs: 2, voices: () => [burst('lowpass', [500, 1500], 0.7, 0, 2, 0.35)] },
  {
    id: 'camera',
    label: 'كاميرا',
    secs: 0.4,
    voices: () => [burst('highpass', 2000, 1, 0, 0.04, 0.9), burst('bandpass', 1500, 3, 0.12, 0.18, 0.5)],
  },
  {
    id: 'chime',
    label: 'رنين',
    secs: 1.6,
    // The notes start at 0, 0.18 and 0.36 s and ring over one another. The last ends at 1.66 s,
    // which the rendering's extra 0.2 s still holds.
    voices: () => [1046.5, 1318.5, 1568].map((pitch, index) => tone('sine', pitch, 0.18 * index, 1.3, 0.3)),
  },
  { id: 'click', label: 'نقرة', secs: 0.15, voices: () => [tone('square', 1800, 0, 0.03, 0.4)] },
  {
    id: 'coin',
    label: 'عملة',
    en: 'Coin',
    secs: 0.6,
    voices: () => [tone('square', 988, 0, 0.08, 0.25), tone('square', 1319, 0.08, 0.45, 0.25)],
  },
  {
    id: 'drumroll',
    label: 'قرع طبول',
    secs: 1.6,
    // Each beat lasts 0.06 s and the next comes after 0.035 s, so they run together. Volume climbs
    // from 0.15 to about 0.64 at the fortieth beat, which ends at 1.425 s, just as the closing
    // stroke begins at 1.42 s.
    voices: () => [
      ...times(40, beat => burst('bandpass', 220, 1.5, 0.035 * beat, 0.06, 0.15 + (0.5 * beat) / 40)),
      burst('lowpass', 1500, 1, 1.42, 0.2, 0.9),
    ],
  },
  {
    id: 'explosion',
    label: 'انفجار',
    secs: 1.6,
    voices: () => [burst('lowpass', [1200, 80], 0.8, 0, 1.5, 1), tone('sine', [70, 30], 0, 1, 0.9)],
  },
  {
    id: 'hammer',
    label: 'مطرقة',
    secs: 1,
    voices: () =>
      [0, 0.3, 0.6].flatMap(at => [
        burst('bandpass', 2500, 2, at, 0.12, 0.8),
        tone('triangle', [180, 90], at, 0.15, 0.6),
      ]),
  },
  { id: 'laser', label: 'ليزر', secs: 0.5, voices: () => [tone('sawtooth', [1600, 180], 0, 0.4, 0.3)] },
  {
    id: 'typewriter',
    label: 'آلة كاتبة',
    secs: 1.4,
    // The random shift stays below the 0.11 s between keys, so they keep their order. The ninth
    // ends by 0.95 s, before the bell at 1.1 s.
    voices: () => [
      ...times(9, key => burst('highpass', 2500, 1, 0.11 * key + between(0, 0.04), 0.03, 0.8)),
      tone('sine', 2093, 1.1, 0.3, 0.3),
    ],
  },
  { id: 'voltage', label: 'جهد كهربائي', secs: 1.2, voices: () => [hum] },
  {
    id: 'whoosh',
    label: 'حفيف',
    secs: 0.7,
    voices: () => [burst('bandpass', [400, 3000], 1.5, 0, 0.6, 0.6)],
  },
  {
    id: 'wind',
    label: 'رياح',
    secs: 2.5,
    voices: () => [
      burst('bandpass', [300, 900], 0.8, 0, 2.4, 0.45),
      burst('bandpass', [700, 350], 1, 0.6, 1.8, 0.3),
    ],
  },
]
