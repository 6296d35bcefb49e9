// Templates that set planned income and expenses against the actual ones.

import type { BookData } from '../model/records'
import {
  BLUE,
  BOLD,
  block,
  cell,
  chart,
  cols,
  GREEN,
  MONEY,
  row,
  SIGNED,
  sheet,
  T,
  type TemplatePalette,
  Ts,
} from './blocks'

/**
 * The three arrays go together by index, and `names` alone sets the number of rows, so the others
 * need an amount for each name.
 */
interface Lines {
  names: string[]
  planned: number[]
  actual: number[]
}

interface Budget {
  palette: TemplatePalette
  title: string
  income: Lines
  expenses: Lines
  hasChart?: boolean
}

/**
 * Lays out the net in row 3, income with its first line in row 5, a blank row and then expenses.
 * Row numbers are worked out from the lengths of the lists, so a budget can have any number of
 * lines as long as `earned` and `spent` agree with what `part` lays out.
 */
function plannedBudget({ palette, title, income, expenses, hasChart }: Budget): BookData {
  const { head, box, total, label } = palette
  const styles = [undefined, MONEY, MONEY, SIGNED]
  /** The titles, the lines from row `first`, and their total. */
  const part = ([name, sum]: string[], { names, planned, actual }: Lines, first: number) => {
    // The total's own row: three lines from row 5 fill 5 to 7 and `end` is 8, so the sums stop at
    // `end - 1` and leave the total out of itself.
    const end = first + names.length
    const sums = ['B', 'C'].map(column => `=SUM(${column}${first}:${column}${end - 1})`)
    return [
      row([name, ...Ts('المخطط|الفعلي|الفرق', 'Planned|Actual|Difference')], head),
      ...block(first, names.length, (n, i) =>
        row([names[i], planned[i], actual[i], `=C${n}-B${n}`], box, styles),
      ),
      row([sum, ...sums, `=C${end}-B${end}`], total, styles),
    ]
  }
  const earned = 5 + income.names.length // the rows of the two totals
  // After the income total come a blank row and the headings, hence the 3. With three incomes and
  // six expenses, `earned` is 8, the expenses start in row 11 and `spent` is 8 + 3 + 6 = 17.
  const spent = earned + 3 + expenses.names.length
  const grid = [
    [cell(title, palette.title)],
    [],
    [
      cell(T('الصافي', 'Net'), label),
      ...row([`=B${earned}-B${spent}`, `=C${earned}-C${spent}`], { ...BOLD, ...SIGNED }),
    ],
    ...part(Ts('الإيرادات|مجموع الإيرادات', 'Income|Total income'), income, 5),
    [],
    ...part(Ts('المصروفات|مجموع المصروفات', 'Expenses|Total expenses'), expenses, earned + 3),
  ]
  // Takes the expense headings and lines without their total or difference, A10:C16 for six
  // expenses after three incomes. Without `hasChart` the value is undefined, and spreading it
  // below adds nothing.
  const columns =
    hasChart &&
    chart('column', T('المخطط مقابل الفعلي', 'Planned against actual'), `A${earned + 2}:C${spent - 1}`, 3, 5)
  return { sheets: [sheet(T('الميزانية', 'Budget'), grid, { ...cols(200, 100, 100, 100), ...columns })] }
}

export const eventBudget = (): BookData =>
  plannedBudget({
    palette: GREEN,
    title: T('ميزانية فعالية', 'Event budget'),
    income: {
      names: Ts('التذاكر|الرعاة|مبيعات الأجنحة', 'Tickets|Sponsors|Stand sales'),
      planned: [6000, 3500, 1200],
      actual: [6450, 3000, 1380],
    },
    expenses: {
      names: Ts(
        'القاعة|الضيافة|الصوت والإضاءة|الإعلان|المتحدثون|المطبوعات',
        'Venue|Catering|Sound and light|Advertising|Speakers|Printing',
      ),
      planned: [2500, 2200, 900, 800, 1500, 400],
      actual: [2500, 2430, 850, 920, 1500, 360],
    },
  })

/**
 * The chart's objects also make `sheet` set the page to landscape, one page wide.
 */
export const companyBudget = (): BookData =>
  plannedBudget({
    palette: BLUE,
    title: T('ميزانية الشركة', 'Company budget'),
    income: {
      names: Ts('المبيعات|الخدمات|إيرادات أخرى', 'Sales|Services|Other income'),
      planned: [48_000, 16_000, 2000],
      actual: [51_200, 14_800, 2350],
    },
    expenses: {
      names: Ts(
        'الرواتب|الإيجار|التسويق|المعدات|السفر|الفواتير',
        'Salaries|Rent|Marketing|Equipment|Travel|Utilities',
      ),
      planned: [28_000, 6000, 7000, 5000, 3000, 1800],
      actual: [28_500, 6000, 8200, 4100, 2400, 1950],
    },
    hasChart: true,
  })
