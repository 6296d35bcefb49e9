import { afterEach, expect, test, vi } from 'vitest'

afterEach(() => vi.unstubAllGlobals())

test.each(['ar', 'en'])('every template is a valid document in one language: %s', async language => {
  vi.resetModules()
  vi.stubGlobal('localStorage', { getItem: () => language })
  const { TEMPLATES, WORD_GALLERY } = await import('.')
  const { documentSchema } = await import('../schema')
  for (const { id, content } of [...TEMPLATES.slice(1), ...WORD_GALLERY]) {
    const doc = documentSchema().nodeFromJSON(content)
    doc.check()
    expect(/[\u0600-\u06ff]|"right"/.test(JSON.stringify(doc)), id).toBe(language === 'ar')
  }
})
