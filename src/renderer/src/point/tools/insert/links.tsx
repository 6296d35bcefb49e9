// Links: a mark on the words of the open box, or the action of a selected element.

import type { Editor } from '@tiptap/core'
import { type Controller, changeAsked, type DialogEntry, type KeyEntry } from '../../commands'
import { type ElementAction, isSlideTextLink, SLIDE_LINK } from '../../model'
import { LinkDialog } from './LinkDialog'

/**
 * What text holds decides how words are linked: undefined keeps the words that are there, and a
 * string, even an empty one, means that new words are to be inserted.
 */
interface LinkRequest {
  href: string
  text?: string
  apply: (address: string | null, text?: string) => unknown
}

const LINK_DIALOG: DialogEntry<LinkRequest> = {
  family: 'insert',
  Dialog({ controller, data: { href, text, apply }, onClose }) {
    // Closes before applying, so that the change is made once the dialog has been told to go.
    const done: LinkRequest['apply'] = (...answer) => {
      onClose()
      apply(...answer)
    }
    return <LinkDialog href={href} text={text} slides={controller.slides} onDone={done} onClose={onClose} />
  },
}

/**
 * The reverse of actionOf: a slide's id is put behind the SLIDE_LINK prefix, which actionOf cuts
 * off again. Other kinds of action, and no action, give an empty address.
 */
function hrefOf(action?: ElementAction): string {
  if (action?.kind === 'slide') return SLIDE_LINK + action.slide
  return action?.kind === 'url' ? (action.url ?? '') : ''
}

/**
 * Null and an empty address both give undefined, which takes the action off the element.
 */
function actionOf(address: string | null): ElementAction | undefined {
  if (!address) return undefined
  return address.startsWith(SLIDE_LINK)
    ? { kind: 'slide', slide: address.slice(SLIDE_LINK.length) }
    : { kind: 'url', url: address }
}

function linkWords(editor: Editor, href: string | null, text?: string): boolean {
  const chain = editor.chain()
  // The range grows to the whole link first, so a caret anywhere inside it is enough to remove or
  // change all of it.
  if (!href) return chain.extendMarkRange('link').unsetLink().run()
  if (text === undefined) return chain.extendMarkRange('link').setLink({ href }).run()
  // The new words take the marks at the start of the selection, such as bold, and the link on top
  // of them.
  const marks = [
    ...editor.state.selection.$from.marks().map(mark => mark.toJSON()),
    { type: 'link', attrs: { href } },
  ]
  // Without words of its own the link shows its address. Unsetting the mark afterwards keeps the
  // next typed letters out of the link.
  return chain
    .insertContent({ type: 'text', text: text || href, marks })
    .unsetMark('link')
    .run()
}

/**
 * An open text box goes before the selected element. With neither of them nothing happens.
 */
export function askForLink(controller: Controller): void {
  const { typing, slide, slides, selection, host } = controller
  if (typing) {
    const href: string = typing.getAttributes('link').href ?? ''
    controller.openDialog(LINK_DIALOG, {
      href,
      text: typing.state.selection.empty && !href ? '' : undefined,
      // The box may have closed while the dialog was open, so typing is looked up again instead of
      // using the editor from before.
      apply(address, text) {
        if (address && !isSlideTextLink(address)) host.toast('يقبل النص روابط الويب والبريد والشرائح فقط')
        else if (controller.typing) controller.textCommand(editor => linkWords(editor, address, text))
      },
    })
  } else if (slide && selection.length) {
    const [el] = selection
    const href = hrefOf(el.action)
    controller.openDialog(LINK_DIALOG, {
      href,
      // An unchanged address leaves the element alone. Otherwise the whole action is replaced, not
      // just its address.
      apply: address =>
        address !== href &&
        changeAsked(controller, { slide, slides, el }, () => ({ action: actionOf(address) })),
    })
  }
}

export const LINK_KEY: KeyEntry = { chords: ['Ctrl+K'], run: ({ cmd }) => cmd.link() }
