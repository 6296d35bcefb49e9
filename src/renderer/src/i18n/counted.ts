// Numbers with their nouns, as Arabic counts them: a word for one and for two, the plural up to ten, then the singular.

// Arabic data: the nouns that sentences write beside a number, and their plurals
const PLURALS: Readonly<Record<string, string>> = {
  ارتباط: 'ارتباطات',
  اسم: 'أسماء',
  ثانية: 'ثوانٍ',
  حرف: 'أحرف',
  خطوة: 'خطوات',
  خلية: 'خلايا',
  دقيقة: 'دقائق',
  رسالة: 'رسائل',
  شريحة: 'شرائح',
  صف: 'صفوف',
  صفحة: 'صفحات',
  صورة: 'صور',
  صيغة: 'صيغ',
  عمود: 'أعمدة',
  عنصر: 'عناصر',
  كلمة: 'كلمات',
  مراجعة: 'مراجعات',
  مرجع: 'مراجع',
  مستلم: 'مستلمين',
  مشكلة: 'مشكلات',
  مكرر: 'مكررات',
  ملاحظة: 'ملاحظات',
  ملف: 'ملفات',
  موضع: 'مواضع',
  نتيجة: 'نتائج',
  نقطة: 'نقاط',
  ورقة: 'أوراق',
}

const rules = new Intl.PluralRules('ar')
const SLOT_AND_NOUN = /\{(\d)\} ([ء-ي]+)(?:ًا)?(?![ء-ْ])/g
/** After these, the word for two stands in its other case. */
const GOVERNS = /(?:^|[ (])(?:س?ي?تمت? \S+|إلى|على|من|عند|في|قبل|بعد|كل|نحو|آخر|لأول|لـ|تحديد|توقيتات) $/

// Arabic data: the word for one, and the endings of two as a subject and otherwise
const [ONE, TWO] = [{ m: 'واحد', f: 'واحدة' }, ['ان', 'ين']]

function counted(count: number, noun: string, isGoverned: boolean): string {
  const isFeminine = noun.endsWith('ة')
  switch (rules.select(count)) {
    case 'one':
      return `${noun} ${isFeminine ? ONE.f : ONE.m}`
    case 'two':
      return (isFeminine ? `${noun.slice(0, -1)}ت` : noun) + TWO[Number(isGoverned)]
    case 'few':
      return `${count} ${PLURALS[noun]}`
    case 'many':
      return `${count} ${noun}${isFeminine ? '' : 'ًا'}`
    default:
      return `${count} ${noun}`
  }
}

/** The Arabic template with its counted nouns written out; its other slots stay. */
export function withCounts(template: string, values: readonly (string | number)[]): string {
  const sentence = template.replace(SLOT_AND_NOUN, (slot, number, noun, at) => {
    const value = values[number]
    const isCounted = typeof value === 'number' && Object.hasOwn(PLURALS, noun)
    return isCounted ? counted(value, noun, GOVERNS.test(template.slice(0, at))) : slot
  })
  return sentence.replace(/لـ (?=[ء-ي])/g, 'ل') // only before a figure it stands apart
}
