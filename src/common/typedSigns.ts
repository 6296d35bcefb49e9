// Signs that keyboards write in one form, and other programs set in several: a search for the typed one finds them all.

/** The typed sign, and all its forms as a class of a regular expression. */
export const SIGN_FORMS: Readonly<Record<string, string>> = {
  "'": "['‘’‛]",
  '"': '["“”„‟]',
  ' ': '[ \\u00a0\\u202f]',
}

const FORMS = Object.entries(SIGN_FORMS).map(([sign, forms]) => [sign, new RegExp(forms, 'g')] as const)

/** Character for character. */
export const typedSigns = (text: string): string =>
  FORMS.reduce((typed, [sign, forms]) => typed.replace(forms, sign), text)

/** A query that has another form itself asks for just that, as to take those out. */
export const findsAllForms = (query: string): boolean => typedSigns(query) === query && /['" ]/.test(query)
