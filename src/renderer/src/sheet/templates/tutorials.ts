// Templates that teach: the user types into their marked cells.

import type { BookData } from '../model/records'
import {
  BLUE,
  BOLD,
  block,
  CENTER,
  cell,
  cols,
  GREEN,
  PRACTICE,
  QUIET,
  row,
  sheet,
  T,
  Ts,
  WHOLE,
  wrap,
} from './blocks'

/**
 * Builds three teaching workbooks: a first tour, a formula lesson and a pivot table exercise. Each
 * lays out instructions as rows of cells, and the first two add green practice cells with formulas
 * that react to what is typed. Instructions and formulas name cells, sheets and headings
 * literally, so the layout and the wording have to change together. The practice data is fixed,
 * which keeps the results the same in each new workbook.
 */
export function tour(): BookData {
  const { title, sub, head, box, total } = GREEN
  const names = Ts(
    'اكتب|رقم|رقم آخر|اجمع|نسّق|ارسم|احفظ',
    'Type|A number|Another one|Add up|Format|Chart|Save',
  )
  const steps = [
    T(
      'انقر الخلية الخضراء في هذا الصف، واكتب اسمك، ثم اضغط Enter.',
      'Click the green cell in this row, type your name and press Enter.',
    ),
    T('اكتب رقمًا في الخلية الخضراء، مثل 25.', 'Type a number in the green cell, such as 25.'),
    T('اكتب رقمًا ثانيًا تحته.', 'Type a second number below it.'),
    T(
      'تجمع الخلية C9 الرقمين. غيّر أحدهما وشاهد الناتج يتغير.',
      'Cell C9 adds the two numbers. Change one and watch the result follow.',
    ),
    T(
      'حدد خلية، ثم جرّب الخط والألوان من تبويب «الصفحة الرئيسية».',
      'Select a cell, then try fonts and colours on the Home tab.',
    ),
    T(
      'حدد أرقامًا، ثم اختر مخططًا من تبويب «إدراج».',
      'Select some numbers, then choose a chart on the Insert tab.',
    ),
    T(
      'يُحفظ عملك تلقائيًا. لنسخة في ملف اختر «حفظ باسم» من تبويب «ملف».',
      'Your work is saved by itself. For a file, choose Save As on the File tab.',
    ),
  ]
  // Matched by index with the steps, which start in row 6: three practice cells fill C6 to C8 and
  // the sum lands in C9, the address its step mentions. The sum waits for two numbers, so 25 alone
  // leaves C9 blank, and 25 with 10 gives 35. Later steps have no entry and get null.
  const tries = [...row(['', '', ''], PRACTICE), cell('=IF(COUNT(C7:C8)=2,SUM(C7:C8),"")', total)]
  const grid = [
    [cell(T('مرحبًا بك في Gridmont', 'Welcome to Gridmont'), title)],
    [cell(T('اتبع الخطوات واكتب في الخلايا الخضراء.', 'Follow the steps and type in the green cells.'), sub)],
    [],
    [],
    row(Ts('الخطوة|ماذا تفعل|جرّب هنا', 'Step|What to do|Try it here'), head),
    ...names.map((name, i) => [...row([name, steps[i]], wrap(box), [BOLD]), tries[i] ?? null]),
  ]
  // Row keys count from zero, so 5 to 11 are the seven step rows, 6 to 12 on the sheet. They are
  // made taller for the wrapped instructions.
  const rows = Object.fromEntries(block(5, 7, r => [r, { h: 44 }]))
  return { sheets: [sheet(T('جولة', 'Tour'), grid, { ...cols(120, 420, 150), rows })] }
}

export function formulas(): BookData {
  const { title, sub, head, box } = BLUE
  const items = Ts('أقلام|دفاتر|كتب|حقائب|مساطر', 'Pens|Notebooks|Books|Bags|Rulers')
  const quantities = [120, 85, 40, 150, 65]
  // Formulas are kept without their equals sign, because each one serves three times: for the
  // function's name, as text to copy and as a live result. Their ranges expect the quantities in
  // H5 to H9. The lookup takes its item from the translated list, so it finds a match in either
  // language and gives 85.
  const lessons = [
    ['SUM(H5:H9)', T('تجمع الأرقام', 'Adds numbers up')],
    ['AVERAGE(H5:H9)', T('تحسب المتوسط', 'Works out the average')],
    ['MAX(H5:H9)', T('تجد أكبر رقم', 'Finds the largest number')],
    ['COUNTIF(H5:H9,">100")', T('تعدّ ما يحقق شرطًا', 'Counts what meets a condition')],
    ['IF(H5>100,"high","low")', T('تختار بين نتيجتين', 'Chooses between two results')],
    [`XLOOKUP("${items[1]}",G5:G9,H5:H9)`, T('تبحث عن صنف وتعطي كميته', 'Looks up the quantity of an item')],
  ]
  const [praise, again] = Ts('أحسنت!|حاول مجددًا', 'Well done!|Try again')
  const grid = [
    [cell(T('تعلّم الصيغ', 'Learn formulas'), title)],
    [
      cell(
        T(
          'اكتب الصيغة نفسها في الخلية الخضراء، بادئًا بعلامة =',
          'Type the same formula in the green cell, starting with =',
        ),
        sub,
      ),
    ],
    [],
    row(
      Ts(
        'الدالة|ماذا تفعل|الصيغة|الناتج|جرّب هنا|التحقق|الصنف|الكمية',
        'Function|What it does|Formula|Result|Try it here|Check|Item|Quantity',
      ),
      head,
    ),
    ...block(5, 6, (n, i) => {
      const [formula, about] = lessons[i]
      // Storing the formula under v shows it as text, while the next cell calculates it. The check
      // compares results, not formulas: for SUM, whatever yields 460 in E5 earns the praise, and
      // an empty E5 leaves the check blank. There are six lessons but five items, so the last row
      // ends without an item.
      return [
        ...row([formula.split('(')[0], about], box, [BOLD]),
        { v: `=${formula}`, s: { ...box, ...QUIET, shrink: true } },
        cell(`=${formula}`, box),
        cell('', PRACTICE),
        cell(`=IF(E${n}="","",IF(E${n}=D${n},"${praise}","${again}"))`, box),
        ...(items[i] ? row([items[i], quantities[i]], box) : []),
      ]
    }),
  ]
  return { sheets: [sheet(T('الصيغ', 'Formulas'), grid, cols(90, 230, 200, 80, 100, 90, 80, 70))] }
}

export function pivotTutorial(): BookData {
  const { title, sub, head, box } = GREEN
  // The steps mention the Data sheet and its Region, Product and Amount columns by name, so those
  // names below must stay the same in both languages.
  const steps = [
    T(
      'افتح ورقة «البيانات» وانقر أي خلية في الجدول.',
      'Go to the Data sheet and click any cell of the table.',
    ),
    T('من تبويب «إدراج» اختر PivotTable.', 'On the Insert tab, choose PivotTable.'),
    T('ضع «المنطقة» في الصفوف و«المنتج» في الأعمدة.', 'Put Region in the rows and Product in the columns.'),
    T('ضع «المبلغ» في القيم، واقرأ المجاميع.', 'Put Amount in the values, and read the totals.'),
  ]
  const guide = [
    [cell(T('أول جدول محوري لك', 'Your first PivotTable'), title)],
    [
      cell(
        T('لخّص ثمانية عشر صفًا من المبيعات في أربع خطوات.', 'Sum up eighteen rows of sales in four steps.'),
        sub,
      ),
    ],
    [],
    row(['#', T('الخطوة', 'Step')], head),
    ...steps.map((step, i) => row([i + 1, step], box, [{ ...BOLD, ...CENTER }])),
  ]
  const regions = Ts('الشمال|الوسط|الجنوب', 'North|Center|South')
  const products = Ts('قهوة|شاي|عصير', 'Coffee|Tea|Juice')
  const data = [
    row(Ts('الربع|المنطقة|المنتج|المبلغ', 'Quarter|Region|Product|Amount'), head),
    ...block(0, 18, n => {
      // The region changes every three rows and the product every row, so each quarter holds all
      // nine pairs once. For n = 10 that is Q2, the first region and the second product.
      const sale = [n < 9 ? 'Q1' : 'Q2', regions[Math.floor(n / 3) % 3], products[n % 3]]
      // Looks random but is repeatable, and stays between 180 and 799: n = 10 gives 1370 % 620 =
      // 130, so 310.
      return [...row(sale, box), cell(180 + ((137 * n) % 620), box, WHOLE)]
    }),
  ]
  return {
    sheets: [
      sheet(T('الخطوات', 'Steps'), guide, cols(50, 520)),
      sheet(T('البيانات', 'Data'), data, { ...cols(80, 110, 110, 100), freezeRows: 1 }),
    ],
  }
}
