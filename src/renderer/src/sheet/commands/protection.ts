// Protection on screen: the write guard, the tests that commands pass, and the one notice that a refusal gives.

import { bridge } from '../../../../bridge'
import { trWith } from '../../i18n'
import { actionAllowed, oldHash, type ProtectAction, unlockKey, writeAllowed } from '../model/protection'
import type { EditRange, WorkbookProtection } from '../model/records'
import type { Sheet, WriteGuard } from '../model/workbook'
import type { SheetController } from './controller'
import type { Need } from './gate'

const SHEET_NOTICE =
  'الخلية أو المخطط الذي تحاول تغييره موجود في ورقة محمية. لإجراء تغيير، ألغِ حماية الورقة من تبويب مراجعة. قد يُطلب منك إدخال كلمة مرور.'
const BOOK_NOTICE =
  'بنية المصنف محمية: لا يمكن إضافة الأوراق أو حذفها أو إعادة تسميتها أو نقلها أو إخفاؤها. ألغِ حماية المصنف من تبويب مراجعة.'

/** What is kept of a password. */
type Secret = Readonly<WorkbookProtection>
export const NO_PASSWORD: Secret = { hash: '', salt: '' }

/** Each test tells the user itself when it refuses. */
export class Protection {
  /** Edit ranges whose password was given in this window, by `unlockKey`. */
  readonly unlocked = new Set<string>()
  /** How many writes and commands were refused so far: who compares it knows whether all of a change was made. */
  refusals = 0
  #telling = false

  constructor(private readonly ctl: SheetController) {}

  guard: WriteGuard = Object.assign(
    (...[sheet, r, c, before, after]: Parameters<WriteGuard>) => {
      const { ok, range } = writeAllowed(sheet, r, c, before, after, this.unlocked)
      if (!ok) this.tellProtected(sheet, range)
      return ok
    },
    { isOpen: (sheet: Sheet) => !sheet.field('protect') },
  )

  mayEdit(r: number, c: number): boolean {
    const { sheet } = this.ctl
    const cell = sheet.cell(r, c)
    return this.guard(sheet, r, c, cell, { ...cell, v: '\u0001' })
  }

  can(action: ProtectAction | 'never', sheet: Sheet = this.ctl.sheet): boolean {
    if (actionAllowed(sheet, action)) return true
    this.tellProtected()
    return false
  }

  canStructure(): boolean {
    if (!this.ctl.book.prop('protectBook')) return true
    this.#once(() => this.ctl.dialogs.info('المصنف محمي', BOOK_NOTICE))
    return false
  }

  permits(need: Need, sheet?: Sheet): boolean {
    if (need === 'cells') return true
    return need === 'structure' ? this.canStructure() : this.can(need, sheet)
  }

  /** The notice, or the password prompt of the edit range of that title. */
  tellProtected(sheet?: Sheet, title?: string): void {
    this.#once(() => {
      const range = sheet?.field('editRanges')?.find(each => each.title === title)
      return sheet && range?.hash
        ? this.#unlock(sheet, range)
        : this.ctl.dialogs.info('ورقة محمية', SHEET_NOTICE)
    })
  }

  /** Without a salt the host makes a new one. Null when it could not: the user has been told. */
  async hashOf(password: string, salt?: string): Promise<Secret | null> {
    const made = await bridge
      ?.protectionHash(password, salt)
      .catch(error => console.error('[protect]', error))
    if (made) return { hash: made.hash, salt: made.salt }
    this.ctl.toast('حدث خطأ غير متوقع. حاول مرة أخرى.')
    return null
  }

  /**
   * True when there is no password, or the user has typed it. `stored` is read again after the answer: another device
   * may have changed the password meanwhile.
   */
  async askPassword(
    title: string,
    stored: () => Partial<Secret> | undefined,
    label = 'كلمة المرور',
  ): Promise<boolean> {
    if (!stored()?.hash) return true
    const { dialogs } = this.ctl
    const answer = await dialogs.form(title, [{ name: 'password', label, type: 'password' }])
    const typed = answer && (await this.hashOf(answer.password, stored()?.salt))
    if (!typed) return false
    const hash = stored()?.hash
    if (!hash || typed.hash === hash || oldHash(answer.password) === hash) return true
    await dialogs.info('كلمة مرور غير صحيحة', 'كلمة المرور التي أدخلتها غير صحيحة.')
    return false
  }

  /** The guard is asked inside a transaction, for every cell: the user hears of it afterwards, and once. */
  #once(tell: () => Promise<void>): void {
    this.refusals++
    if (this.#telling) return
    this.#telling = true
    void Promise.resolve()
      .then(tell)
      .finally(() => {
        this.#telling = false
        this.ctl.returnFocus()
      })
  }

  async #unlock(sheet: Sheet, range: EditRange): Promise<void> {
    const { title } = range
    const label = trWith('النطاق «{0}» محمي بكلمة مرور. أدخلها لتعديله:', title)
    if (!(await this.askPassword('إلغاء تأمين النطاق', () => range, label))) return
    this.unlocked.add(unlockKey(sheet, title))
    this.ctl.toast('يمكنك الآن تعديل هذا النطاق')
  }
}
