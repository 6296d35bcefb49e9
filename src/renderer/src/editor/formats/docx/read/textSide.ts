// Whose font and size the text of a Word file has where it names none: those of Arabic letters or of Latin ones.
import { attribute, childrenNamed, type XmlElement } from '../../../../office'
import { allNamed, child, isOn, valueIn } from './elements'
import type { StyleTable } from './styles'

const NAME = 'textSide'

/**
 * By most of its paragraphs; where one says nothing, its style may. A file that was changed here may tell what it was by before:
 * in a contract of both scripts, few lines more would give all of the text another font.
 */
export function isMostlyRtl(
  text: XmlElement,
  { docPara, defaultPara, resolve }: StyleTable,
  settings: XmlElement | undefined,
): boolean {
  const told = childrenNamed(child(settings, 'compat'), 'compatSetting').find(
    one => attribute(one, 'name') === NAME,
  )
  if (told) return attribute(told, 'val') === 'rtl'
  const paragraphs = allNamed(text, 'p')
  const rtl = paragraphs.filter(paragraph => {
    const settings = child(paragraph, 'pPr')
    const own = child(settings, 'bidi')
    const { bidi = docPara.bidi } = resolve(valueIn(settings, 'pStyle') || defaultPara).para
    return own ? isOn(own) : bidi
  })
  return 2 * rtl.length > Math.max(1, paragraphs.length)
}

export const textSideXml = (isRtl: boolean): string =>
  `<w:compatSetting w:name="${NAME}" w:uri="urn:quorvel:text" w:val="${isRtl ? 'rtl' : 'ltr'}"/>`
