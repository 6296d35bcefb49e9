// Numbers with their nouns, as Arabic counts them: a word for one and for two, the plural up to ten, then the singular.

import { english, tr } from './words'

// Arabic data: forms of nouns; English has its own in the interface table
const FORMS = {
  صفحة: { one: 'صفحة واحدة', two: 'صفحتان', few: 'صفحات' },
  كلمة: { one: 'كلمة واحدة', two: 'كلمتان', few: 'كلمات' },
}

const rules = new Intl.PluralRules('ar')

export function counted(count: number, noun: keyof typeof FORMS): string {
  if (english) return tr(`${count} ${noun}`)
  const rule = rules.select(count)
  if (rule === 'one' || rule === 'two') return FORMS[noun][rule]
  return `${count} ${rule === 'few' ? FORMS[noun].few : noun}`
}
