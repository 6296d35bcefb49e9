// Properties of paragraphs and runs with other elements in them, in the order that Word's schema demands.
import { elementsIn, parseXml, type XmlElement } from '../../../office'

export const RUN_ORDER =
  `rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish
  webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang
  eastAsianLayout specVanish oMath rPrChange`.split(/\s+/)
export const PARAGRAPH_ORDER =
  `pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs
  suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd
  snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment
  textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange`.split(/\s+/)

/** Other elements in the places of those with their names; what the order does not know stands behind the rest. */
export function withElements(
  holder: XmlElement,
  elements: Record<string, string>,
  order: readonly string[],
): XmlElement {
  const kept = elementsIn(holder).filter(({ local }) => !(local in elements))
  const place = ({ local }: XmlElement) => (order.includes(local) ? order.indexOf(local) : order.length)
  const all = [...kept, ...Object.values(elements).flatMap(elementsFrom)]
  return { ...holder, children: all.sort((a, b) => place(a) - place(b)) }
}

export const elementsFrom = (xml: string): XmlElement[] => elementsIn(parseXml(`<x>${xml}</x>`))
