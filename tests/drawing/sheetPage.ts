// The contact sheet inside the page: every sample as a picture with its name.
import { type DrawingTheme, renderDrawing, setDrawingTheme } from '../../src/renderer/src/drawing'
import { drawingSamples } from './samples'

/** Shows the sheet and gives the SVG text of every drawing. */
export async function showSheet(language: 'ar' | 'en', theme: DrawingTheme): Promise<string[]> {
  setDrawingTheme(theme)
  document.body.style.cssText = 'margin:12px;display:flex;flex-wrap:wrap;gap:14px;font:11px sans-serif'
  document.body.replaceChildren()
  const texts: string[] = []
  for (const { name, spec } of drawingSamples(language)) {
    const { src, width, height } = renderDrawing(spec)
    const picture = new Image(width, height)
    picture.src = src
    await picture.decode()
    picture.style.outline = '1px dotted #bbb'
    const figure = document.createElement('figure')
    figure.style.margin = '0'
    figure.append(picture, document.createElement('br'), name)
    document.body.append(figure)
    texts.push(decodeURIComponent(src.slice(src.indexOf(',') + 1)))
  }
  return texts
}
