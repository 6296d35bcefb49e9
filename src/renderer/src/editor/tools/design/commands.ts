// The commands of the Design tab that ask something first: theme files, own spacing, and what is saved for later.

import { bridge } from '../../../../../bridge'
import { dialogResult } from '../../../../../common/bothChanges'
import { tr, trWith } from '../../../i18n'
import { untouched } from '../../../ui'
import { type Design, readSaved, type SavedKind, saveDefaultDesign, writeSaved } from '../../design'
import { readLayout } from '../../pageLayout'
import { forbidsEdits } from '../../review'
import { designFor } from '../formatting/look'
import type { Designer } from './useDesigner'

/** Loaded with the first theme file. */
const themeFiles = () => import('../../../themes/themePart')

/**
 * A file without a theme and a file that fails to read both end at the same message below: the
 * first falls through the `if`, the second goes through `catch`. Success and a cancelled choice
 * return before it.
 */
export async function browseTheme({ actions, apply, notify }: Designer): Promise<void> {
  const filter = { name: tr('سمة أو مستند Office'), extensions: ['thmx', 'docx', 'pptx', 'xlsx', 'dotx'] }
  try {
    const file = await bridge?.openDataFile([filter])
    if (!file) return
    const theme = (await themeFiles()).readThemeFile(file.data)
    if (theme) {
      const { colors, fonts, name } = theme
      // The scheme ids become 'custom', and the schemes are stored whole in the document, so it
      // doesn't need the file afterwards. Effect and style set are not in the patch.
      apply({
        themeId: 'file',
        colorScheme: { ...colors, id: 'custom' },
        fontScheme: { ...fonts, id: 'custom' },
      })
      // The message of success is held back when the document's protection forbids edits.
      if (!forbidsEdits(actions.layout.protection.mode)) actions.toast(trWith('تم تطبيق السمة "{0}"', name))
      return
    }
  } catch (error) {
    console.warn('[theme]', error)
  }
  await notify('لم نجد سمة في هذا الملف.')
}

export async function saveTheme({ actions, design, notify }: Designer): Promise<void> {
  try {
    const path = await bridge?.chooseSavePath(tr('سمة.thmx'), [
      { name: tr('سمة Office'), extensions: ['thmx'] },
    ])
    if (!path) return
    // The theme is named after the file: "C:\docs\Blue.THMX" gives "Blue". A file called just
    // ".thmx" leaves nothing, so the fallback name is used.
    const name = path.replace(/^.*[\\/]/, '').replace(/\.thmx$/i, '') || tr('سمة')
    await bridge?.writeSavedFile(path, (await themeFiles()).themeFile(design.colors, design.fonts, name))
    actions.toast('تم حفظ السمة')
  } catch (error) {
    console.error('[theme]', error)
    await notify('تعذّر حفظ السمة في هذا المكان. جرّب مكانًا آخر.')
  }
}

/**
 * The message at the end of `customSpacing` repeats these limits in words, so both must change
 * together.
 */
const SPACING_FIELDS = [
  { name: 'before', label: 'قبل الفقرة (نقطة)', least: 0, most: 200 },
  { name: 'after', label: 'بعد الفقرة (نقطة)', least: 0, most: 200 },
  { name: 'line', label: 'تباعد الأسطر (مضاعف)', least: 0.5, most: 5 },
] as const

export async function customSpacing({ actions, design, apply, notify }: Designer): Promise<void> {
  const fieldsOf = ({ spacing }: Design) =>
    SPACING_FIELDS.map(({ name, label }) => ({
      name,
      label,
      type: 'number' as const,
      value: String(spacing[name]),
    }))
  const typed = await actions.dialogs.form('تباعد الفقرات', fieldsOf(design), 'تطبيق')
  if (!typed) return
  // Read anew from the document, because others may have changed the spacing while the form was
  // open; `design` still holds what the form was filled with.
  const now = designFor(readLayout(actions.ydoc))
  // All three sides have the shape of a form's answer: as shown, as typed, and as it would be
  // shown now.
  const answer = dialogResult(untouched(fieldsOf(design)), typed, untouched(fieldsOf(now)))
  const spacing = { before: Number(answer.before), after: Number(answer.after), line: Number(answer.line) }
  // The check runs on the merged values. Text that is no number becomes NaN, which fails both
  // comparisons and is refused. An empty field becomes 0, which passes for before and after but is
  // below 0.5 for the line.
  if (SPACING_FIELDS.every(({ name, least, most }) => spacing[name] >= least && spacing[name] <= most))
    apply({ paragraphSpacing: { id: 'custom', name: 'مخصص', ...spacing } })
  else await notify('القيم خارج الحدود: المسافات من 0 إلى 200 نقطة، والأسطر من 0.5 إلى 5.')
}

/** Writes to this device's storage, which may be full: `done` is shown only for what was kept. */
export async function keep(
  { actions, notify }: Designer,
  write: () => unknown,
  done?: string,
): Promise<void> {
  try {
    // Awaited inside the `try`, so a write that throws and one that rejects later are both caught,
    // and `done` is not shown for either.
    await write()
    if (done) actions.toast(done)
  } catch (error) {
    console.error('[design]', error)
    await notify('لم يُحفظ هذا للمستندات الأخرى، لأن مساحة التخزين على هذا الجهاز ممتلئة.')
  }
}

/** At the end of the person's list, in place of any of the same name. */
export function keepNamed(
  designer: Designer,
  kind: SavedKind,
  item: { name: string },
  done?: string,
): Promise<void> {
  const { userId } = designer.actions
  // Object() lets an odd saved entry pass: for null it gives an empty object, whose name is
  // undefined, where reading the name of null would throw.
  const others = readSaved(kind, userId).filter(other => Object(other).name !== item.name)
  return keep(designer, () => writeSaved(kind, userId, [...others, item]), done)
}

export async function saveStyleSet(designer: Designer): Promise<void> {
  const { actions, design } = designer
  const answer = await actions.dialogs.form('حفظ كمجموعة أنماط', [{ name: 'name', label: 'الاسم' }], 'حفظ')
  // Undefined when the form was cancelled and empty when only spaces were typed; both end the
  // command without saving.
  const name = answer?.name.trim()
  if (!name) return
  const { before, after, line } = design.spacing
  // The spacing in effect, with any own spacing of the document, becomes part of the set. Choosing
  // a set clears `paragraphSpacing`, so without this copy the saved set would lose it. The id
  // 'custom' makes `setPatch` store the whole set in the document.
  const set = { ...design.set, id: 'custom', name, body: { before, after, line } }
  await keepNamed(designer, 'sets', set, trWith('تم حفظ "{0}"', name))
}

export async function setAsDefault(designer: Designer): Promise<void> {
  const { dialogs, userId, layout } = designer.actions
  const agreed = await dialogs.confirm(
    'تعيين كافتراضي',
    'هل تريد أن تبدأ المستندات الجديدة بهذه السمة ومجموعة الأنماط؟ لن يتغير أي مستند موجود.',
  )
  // Saves the layout of this document as the start for new ones and applies nothing here; `keep`
  // reports a failed write.
  if (agreed)
    await keep(designer, () => saveDefaultDesign(userId, layout), 'ستبدأ المستندات الجديدة بهذا التصميم')
}
