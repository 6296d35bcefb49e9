// The languages that text can be marked with.

const NAMES = {
  'ar-SA': 'العربية (السعودية)',
  'ar-JO': 'العربية (الأردن)',
  'ar-EG': 'العربية (مصر)',
  'ar-AE': 'العربية (الإمارات)',
  'en-US': 'الإنجليزية (الولايات المتحدة)',
  'en-GB': 'الإنجليزية (المملكة المتحدة)',
  'fr-FR': 'الفرنسية (فرنسا)',
  'de-DE': 'الألمانية (ألمانيا)',
  'es-ES': 'الإسبانية (إسبانيا)',
  'tr-TR': 'التركية',
}
type Language = keyof typeof NAMES

const OTHERS = (Object.keys(NAMES) as Language[]).filter(code => !code.startsWith('ar-'))

/** The given kinds of Arabic, then all other languages. */
export const languageChoices = (...arabic: Language[]): { value: string; label: string }[] =>
  [...arabic, ...OTHERS].map(value => ({ value, label: NAMES[value] }))
