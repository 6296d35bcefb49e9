// Workbook templates: what a new workbook can start from.

import type { BookData } from '../model/records'
import { blank, budget, invoice, tasks } from './basic'
import { T } from './blocks'
import { companyBudget, eventBudget } from './budgets'
import { construction, inventory, monthlySales, timesheet } from './business'
import { calendar, socialCalendar } from './calendars'
import { gantt, projectReport, timeline, tracker } from './projects'
import { formulas, pivotTutorial, tour } from './tutorials'

/**
 * Joins each template's id, categories and labels to the function that builds its workbook, in one
 * short list and one larger gallery. The functions come from the sibling modules and are stored
 * uncalled, so listing templates builds no workbook. The gallery's labels go through T while this
 * module loads and stay as they were then, whereas the content is made afresh at each call of
 * make. The order of both lists matters, because startBookTemplates picks from them by position.
 */
export const TEMPLATE_CATEGORIES = [
  { id: 'business', label: 'أعمال' },
  { id: 'personal', label: 'شخصي' },
  { id: 'planners', label: 'مخططات ومتابعة' },
  { id: 'lists', label: 'قوائم' },
  { id: 'budgets', label: 'ميزانيات' },
  { id: 'charts', label: 'مخططات بيانية' },
  { id: 'calendars', label: 'تقاويم' },
] as const

/**
 * Holds what a picker needs to show a template, plus the means to build it. Title and description
 * are plain strings, so they don't follow a language change made after the lists were built.
 */
export interface BookTemplate {
  /**
   * Has to be unique across both lists: the tests join them and take the first match, so a second
   * template with the same id would go untested.
   */
  id: string
  /** Arabic, or in the interface's language already. */
  title: string
  description: string
  /**
   * The allowed ids are derived from TEMPLATE_CATEGORIES, so a misspelt one fails to compile and a
   * new category is accepted as soon as it is added there. An empty list, as the blank workbook
   * has, puts the template under no category.
   */
  categories: readonly (typeof TEMPLATE_CATEGORIES)[number]['id'][]
  /** A new workbook, in the interface's language and with today's dates. */
  make: () => BookData
}

/**
 * Title and description are neighbouring strings, so the compiler won't notice if they are
 * swapped.
 */
const template = (
  id: string,
  make: BookTemplate['make'],
  categories: BookTemplate['categories'],
  title: string,
  description: string,
): BookTemplate => ({ id, title, description, categories, make })

/** The blank one first. */
export const BOOK_TEMPLATES: readonly BookTemplate[] = [
  template('blank', blank, [], 'مصنف فارغ', 'ابدأ من ورقة فارغة'),
  template('budget', budget, ['budgets', 'personal'], 'ميزانية شهرية', 'الدخل والمصروفات وما يتبقى'),
  template('invoice', invoice, ['business'], 'فاتورة', 'بنود ومجموع وضريبة تُحسب تلقائيًا'),
  template('tasks', tasks, ['lists', 'planners', 'personal'], 'قائمة مهام', 'مهام بمواعيدها وحالاتها'),
]

// biome-ignore format: one template, two lines
export const GALLERY_TEMPLATES: readonly BookTemplate[] = [
  template('tour', tour, ['personal'],
    T('جولة تعريفية', 'Take a tour'), T('سبع خطوات للبداية', 'Seven steps to get started')),
  template('formulas', formulas, ['personal'],
    T('تعلّم الصيغ', 'Formula tutorial'), T('ست دوال تجرّبها بنفسك', 'Six functions to try yourself')),
  template('pivot', pivotTutorial, ['personal'],
    T('أول جدول محوري', 'PivotTable tutorial'), T('خطوات وبيانات للتجربة', 'Steps, and data to try them on')),
  template('inventory', inventory, ['business', 'lists'],
    T('مخزون المستودع', 'Warehouse inventory'), T('قيمة المخزون وما يلزم طلبه', 'Stock value and what to reorder')),
  template('gantt', gantt, ['planners', 'business'],
    T('مخطط جانت', 'Gantt planner'), T('مهام على أشرطة زمنية', 'Tasks as bars over the days')),
  template('calendar', calendar, ['calendars', 'personal'],
    T('تقويم بسيط', 'Simple calendar'), T('اثنا عشر شهرًا لأي سنة', 'Twelve months of any year')),
  template('event-budget', eventBudget, ['budgets', 'business'],
    T('ميزانية فعالية', 'Event budget'), T('المخطط مقابل الفعلي', 'Planned against actual')),
  template('project-report', projectReport, ['charts', 'business', 'planners'],
    T('تقرير أداء المشروع', 'Project performance report'), T('الساعات والإنجاز لكل مرحلة', 'Hours and progress by phase')),
  template('company-budget', companyBudget, ['budgets', 'charts', 'business'],
    T('ميزانية الشركة', 'Company budget'), T('الإيرادات والمصروفات والصافي', 'Income, expenses and net')),
  template('timeline', timeline, ['planners', 'calendars'],
    T('جدول زمني مفصّل', 'Detailed project timeline'), T('المراحل والأيام المتبقية', 'Phases and the days left')),
  template('construction', construction, ['business'],
    T('تقدير تكلفة البناء', 'Construction estimate'), T('بنود ومصاريف وضريبة', 'Items, overhead and tax')),
  template('timesheet', timesheet, ['business', 'lists'],
    T('سجل الدوام الأسبوعي', 'Weekly timesheet'), T('ساعات الأسبوع وأجرها', 'The hours of a week and their pay')),
  template('social', socialCalendar, ['calendars', 'planners', 'business'],
    T('تقويم وسائل التواصل', 'Social media calendar'), T('المنشورات ومواعيدها', 'Posts and their dates')),
  template('tracker', tracker, ['planners', 'lists'],
    T('متابعة المشروع', 'Project tracker'), T('الأولويات والمواعيد والتقدم', 'Priorities, due dates and progress')),
  template('sales', monthlySales, ['charts', 'business'],
    T('المبيعات الشهرية', 'Monthly sales'), T('ستة أشهر لقناتي بيع', 'Six months of two sales channels')),
]

/**
 * Picks by position: the blank workbook, then tour, formulas, pivot, inventory and gantt, six in
 * all. Putting a template among the first five of the gallery pushes another out of this
 * selection. The array is new at each call, but the template objects in it are shared.
 */
export const startBookTemplates = (): BookTemplate[] => [BOOK_TEMPLATES[0], ...GALLERY_TEMPLATES.slice(0, 5)]
