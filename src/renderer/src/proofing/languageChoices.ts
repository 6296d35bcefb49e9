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

/** Those that can be checked: the given kinds of Arabic and English; also the language that the text has already. */
export function languageChoices(
  arabic: readonly Language[],
  now: string,
): { value: string; label: string }[] {
  const checked: string[] = [...arabic, 'en-US']
  return [...new Set([...checked, now])].map(value => ({ value, label: NAMES[value as Language] ?? value }))
}
