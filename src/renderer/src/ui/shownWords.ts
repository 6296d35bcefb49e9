// Words that a window shows around the text of its user, such as comments and help: whoever copies or drags them takes the words
// alone. The browser adds the window's own font and colour, which would be formats of the text where they are pasted.
import { holdsWords } from './focus'

export function copyShownWords(): void {
  document.addEventListener('copy', event => {
    const words = `${getSelection()}`
    if (event.defaultPrevented || !words || holdsWords(event.target)) return
    event.preventDefault()
    event.clipboardData?.setData('text/plain', words)
  })
  // Before the texts that say themselves what is dragged from them.
  const dragWords = ({ target, dataTransfer }: DragEvent) => {
    if (target instanceof Text && !holdsWords(target.parentElement)) dataTransfer?.clearData('text/html')
  }
  document.addEventListener('dragstart', dragWords, true)
}
