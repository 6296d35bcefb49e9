// Closing: a page agrees before its window goes.
import type { CloseAnswer } from '../bridge'
import type { AppWindow } from './appWindows'
import type { Host } from './host'
import { tr } from './i18n'

const ANSWER_MS = 3000

interface Question {
  /** Null once the page said that it asks its user: from then on there is no limit. */
  timer: NodeJS.Timeout | null
  /** The page has agreed or refused, or its time was over. */
  isAnswered: boolean
  outcome: Promise<boolean>
  settle: (closes: boolean) => void
}

export class Closing {
  private readonly questions = new Map<AppWindow, Question>()

  constructor(private readonly host: Host) {
    host.door.hear('close:answer', (guest, answer) => {
      const window = host.windows.ofGuest(guest)
      if (window) return this.answered(window, answer)
    })
  }

  /** Asks the page, once at a time. Answers whether the window has closed. */
  ask(window: AppWindow): Promise<boolean> {
    if (window.desk.closed) return Promise.resolve(true)
    // A page that has not begun has nothing to lose.
    if (window.desk.crashed || !window.guest.socket) return this.close(window)
    const asked = this.questions.get(window)
    if (asked) {
      // A page that asks its user may have crashed and loaded again since: the new one knows nothing of the question.
      if (!asked.timer && !asked.isAnswered) window.guest.tell('close:request')
      return asked.outcome
    }
    let settle: Question['settle'] = () => undefined
    const outcome = new Promise<boolean>(resolve => {
      settle = resolve
    })
    const timer = setTimeout(() => void this.answered(window, 'close'), ANSWER_MS)
    this.questions.set(window, { timer, isAnswered: false, outcome, settle })
    window.guest.tell('close:request')
    return outcome
  }

  /** A closed window waits for nothing. */
  forget(window: AppWindow): void {
    const question = this.questions.get(window)
    this.questions.delete(window)
    if (question?.timer) clearTimeout(question.timer)
    question?.settle(true)
  }

  private async answered(window: AppWindow, answer: CloseAnswer): Promise<void> {
    const question = this.questions.get(window)
    if (!question || question.isAnswered) return
    if (question.timer) clearTimeout(question.timer)
    question.timer = null
    if (answer === 'wait') return
    question.isAnswered = true
    let closes = false
    try {
      closes = answer === 'close' && (await this.finish(window))
    } catch (error) {
      console.error('[window]', error) // it stays open, and can be asked again
    }
    this.questions.delete(window)
    question.settle(closes)
  }

  private async finish(window: AppWindow): Promise<boolean> {
    return (await mayLeave(this.host, window)) ? this.close(window) : false
  }

  private async close(window: AppWindow): Promise<boolean> {
    try {
      await window.desk.close()
    } catch (error) {
      console.error('[window]', error)
    }
    return true
  }
}

/** A page that asks to stay has unsaved changes: the user decides. */
export async function mayLeave(host: Host, window: AppWindow): Promise<boolean> {
  const late = new Promise<boolean>(resolve => setTimeout(resolve, ANSWER_MS, false))
  const stays = await Promise.race([window.desk.wantsToStay().catch(() => false), late])
  if (!stays) return true
  const button = await host.dialogs(window).message({
    kind: 'question',
    title: tr('تعديلات غير محفوظة'),
    text: tr('تعديلاتك على ملف PDF لم تُحفظ بعد، وستضيع عند الإغلاق.'),
    buttons: [tr('إغلاق بدون حفظ'), tr('إلغاء')],
    cancel: 1,
  })
  return button === 0
}
