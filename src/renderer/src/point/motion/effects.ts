// The catalogue of animation effects.

import { newId, type SlideAnimation } from '../model'
import { BARS, type EffectOption, options, SPLITS, TURNINGS } from './options'

export type AnimType = SlideAnimation['type']

/**
 * The Record type demands a label for each animation type, so a new type does not compile until it
 * has one.
 */
export const TYPE_LABELS: Record<AnimType, string> = {
  entr: 'حركات الدخول',
  emph: 'حركات التوكيد',
  exit: 'حركات الخروج',
  path: 'مسارات الحركة',
}

/**
 * The order of an option list has a meaning: optionOf takes the first entry when an animation
 * names none.
 */
const FROM = options({ b: 'من الأسفل', l: 'من اليسار', r: 'من اليمين', t: 'من الأعلى' })
const TO = options({ b: 'إلى الأسفل', l: 'إلى اليسار', r: 'إلى اليمين', t: 'إلى الأعلى' })
const FLOATS = options({ up: 'عائم للأعلى', down: 'عائم للأسفل' })
const SHAPES = options({ circle: 'دائرة', box: 'مربع', diamond: 'معيّن', plus: 'زائد' })
/**
 * The id 'half' is a key of the table of angles in animatedLook, so the two must be changed
 * together.
 */
const SPINS = [...TURNINGS, { id: 'half', label: 'نصف دورة' }]
/**
 * These ids are the keys of GROWTHS. An id without an entry there would be read as a number and,
 * failing that, grow as 'larger' does.
 */
const SIZES = [
  { id: 'larger', label: 'أكبر', en: 'Larger' },
  { id: 'smaller', label: 'أصغر' },
]
/** In percent of the size before. */
export const GROWTHS: Readonly<Record<string, number>> = { larger: 150, smaller: 67 }
/**
 * The ids are read back with Number as the percentage of transparency, so '25' leaves an opacity
 * of 0.75.
 */
const SHARES = ['50', '25', '75'].map(id => ({ id, label: `${id}%` }))
const WAYS = options({ down: 'للأسفل', up: 'للأعلى', left: 'لليسار', right: 'لليمين' })
/**
 * The vertical direction comes first and a hyphen parts the two, because pathEnd splits the id in
 * that order.
 */
const CORNERS = options({
  'down-right': 'للأسفل ثم لليمين',
  'down-left': 'للأسفل ثم لليسار',
  'up-right': 'للأعلى ثم لليمين',
  'up-left': 'للأعلى ثم لليسار',
})

/**
 * Durations are in seconds. The order matters, since MAIN_ANIMS takes the first nine entries, and
 * `as const` keeps each id as a literal type. The ids are also keys: keyframes needs frames for
 * each, and an emphasis that should leave a trace needs an entry in LASTING as well.
 */
const EFFECTS = [
  { id: 'appear', type: 'entr', label: 'ظهور', dur: 0.01 },
  { id: 'fade', type: 'entr', label: 'تلاشي', dur: 0.5 },
  { id: 'flyIn', type: 'entr', label: 'طيران للداخل', dur: 0.5, opts: FROM },
  { id: 'floatIn', type: 'entr', label: 'عائم للداخل', dur: 1, opts: FLOATS },
  { id: 'split', type: 'entr', label: 'انقسام', dur: 0.5, opts: SPLITS },
  { id: 'wipe', type: 'entr', label: 'مسح تدريجي', dur: 0.5, opts: FROM },
  { id: 'shape', type: 'entr', label: 'شكل', dur: 2, opts: SHAPES },
  { id: 'wheel', type: 'entr', label: 'عجلة', dur: 2 },
  { id: 'randomBars', type: 'entr', label: 'أشرطة عشوائية', dur: 0.5, opts: BARS },
  { id: 'growTurn', type: 'entr', label: 'نمو ودوران', dur: 0.5 },
  { id: 'zoom', type: 'entr', label: 'تكبير/تصغير', dur: 0.5 },
  { id: 'swivel', type: 'entr', label: 'التفاف', dur: 1 },
  { id: 'bounce', type: 'entr', label: 'ارتداد', dur: 2 },
  { id: 'pulse', type: 'emph', label: 'نبض', dur: 0.5 },
  { id: 'colorPulse', type: 'emph', label: 'نبض لوني', dur: 0.5 },
  { id: 'teeter', type: 'emph', label: 'تمايل', dur: 1 },
  { id: 'spin', type: 'emph', label: 'دوران', dur: 2, opts: SPINS },
  { id: 'growShrink', type: 'emph', label: 'تكبير/تصغير الحجم', dur: 2, opts: SIZES },
  { id: 'desaturate', type: 'emph', label: 'إزالة التشبع', dur: 0.5 },
  { id: 'darken', type: 'emph', label: 'تعتيم', dur: 0.5 },
  { id: 'lighten', type: 'emph', label: 'تفتيح', dur: 0.5 },
  { id: 'transparency', type: 'emph', label: 'الشفافية', dur: 0.5, opts: SHARES },
  { id: 'disappear', type: 'exit', label: 'اختفاء', dur: 0.01 },
  { id: 'fadeOut', type: 'exit', label: 'تلاشي', dur: 0.5 },
  { id: 'flyOut', type: 'exit', label: 'طيران للخارج', dur: 0.5, opts: TO },
  { id: 'floatOut', type: 'exit', label: 'عائم للخارج', dur: 1, opts: FLOATS.toReversed() },
  { id: 'splitOut', type: 'exit', label: 'انقسام', dur: 0.5, opts: SPLITS },
  { id: 'wipeOut', type: 'exit', label: 'مسح تدريجي', dur: 0.5, opts: FROM },
  { id: 'shapeOut', type: 'exit', label: 'شكل', dur: 2, opts: SHAPES },
  { id: 'wheelOut', type: 'exit', label: 'عجلة', dur: 2 },
  { id: 'randomBarsOut', type: 'exit', label: 'أشرطة عشوائية', dur: 0.5, opts: BARS },
  { id: 'shrinkTurn', type: 'exit', label: 'تقلص ودوران', dur: 0.5 },
  { id: 'zoomOut', type: 'exit', label: 'تكبير/تصغير', dur: 0.5 },
  { id: 'lines', type: 'path', label: 'خطوط مستقيمة', dur: 2, opts: WAYS },
  { id: 'arcs', type: 'path', label: 'أقواس', dur: 2, opts: WAYS },
  { id: 'turns', type: 'path', label: 'منعطفات', dur: 2, opts: CORNERS },
  { id: 'loop', type: 'path', label: 'دائرة', dur: 2 },
] as const

/**
 * The union of the ids above. Adding an effect widens it, and the FRAMES record in keyframes then
 * fails to compile until it has the new key.
 */
export type EffectId = (typeof EFFECTS)[number]['id']

export interface AnimInfo {
  id: EffectId
  type: AnimType
  label: string
  dur: number
  opts?: readonly EffectOption[] // the first is the default
}

/**
 * The annotation checks the entries against AnimInfo and gives them one common shape, in which
 * `opts` can be read even where an entry has none.
 */
export const ANIM_LIST: readonly AnimInfo[] = EFFECTS
/** Those of the ribbon's own row. */
export const MAIN_ANIMS = ANIM_LIST.slice(0, 9)

/**
 * Takes any string, as a stored animation may name an effect that is not in the list. The result
 * is then undefined: optionOf turns that into an empty option, and keyframes into a fade.
 */
export const animInfo = (effect: string): AnimInfo | undefined => ANIM_LIST.find(({ id }) => id === effect)

/** A file may have another percentage than the two that are offered here. */
export const growthOf = (option: string): number => GROWTHS[option] ?? (Number(option) || GROWTHS.larger)

/** Empty for an effect without options. */
export function optionOf({ effect, opt }: Pick<SlideAnimation, 'effect' | 'opt'>): string {
  const opts = animInfo(effect)?.opts
  // Only a missing option takes the default. One that is present is passed on unchecked, which
  // lets growShrink carry a percentage such as '120' through to growthOf.
  return opts ? (opt ?? opts[0].id) : ''
}

/**
 * No option is stored, so the animation follows the first entry of its list whenever optionOf
 * reads it.
 */
export function newAnim(
  el: string,
  effect: EffectId,
  start: SlideAnimation['start'] = 'click',
): SlideAnimation {
  // The cast holds because an EffectId is by its type one of the ids in the list.
  const { type, dur } = animInfo(effect) as AnimInfo
  return { id: newId(), el, type, effect, start, dur, delay: 0 }
}
