// The language of slide text that nobody chose one for.

export const isArabic = (text: string): boolean => /[\u0600-\u06ff]/.test(text)

export const usualLanguage = (text: string): string => (isArabic(text) ? 'ar-JO' : 'en-US')

/** What programs write without being told: this one as above, others their user's English, and LibreOffice Hindi for Arabic. */
export const isUnchosen = (language: string, text: string): boolean =>
  language === 'en-US' || language === usualLanguage(text) || (language === 'hi-IN' && isArabic(text))
