// Ready-made scripts: the text of a new one, and the samples of the gallery.

import { tr, trWith } from '../../i18n/words'

/**
 * Holds scripts as plain text: the start of a new one and the samples to choose from. The texts
 * are put together once, when the module loads, and words inside them are translated at that
 * moment. Since they are strings, the type checker does not look into them, and a mistake shows
 * only when the script is compiled or run.
 */
export interface SampleScript {
  id: string
  name: string
  description: string
  code: string
}

/**
 * Leaves its brace open: whoever builds on it, recorded steps included, has to add the closing
 * one.
 */
export const MAIN_HEADER = 'function main(workbook: ExcelScript.Workbook) {'

/**
 * The translated words land in a line comment and between double quotes, so a translation must
 * hold neither a line break nor a double quote.
 */
export const BLANK_SCRIPT = `${MAIN_HEADER}
  // ${tr('اكتب الخطوات هنا. مثال:')}
  const sheet = workbook.getActiveWorksheet();
  const cell = workbook.getActiveCell();
  cell.setValue("${tr('مرحبًا')}");
  cell.getFormat().getFont().setBold(true);
}
`

/**
 * Samples that walk the used range return or skip early when there is none, as on an empty sheet.
 * In the one for links, the value given to trWith closes the script's quotes, adds count and opens
 * them again, so the number is filled in when the script runs, not here. The JSON sample writes
 * its own header because it declares a return type.
 */
export const GALLERY: readonly SampleScript[] = [
  {
    id: 'unhide',
    name: 'إظهار كل الصفوف والأعمدة',
    description: 'يُظهر كل الصفوف والأعمدة المخفية في الورقة الحالية.',
    code: `${MAIN_HEADER}
  const used = workbook.getActiveWorksheet().getUsedRange();
  if (!used) return;
  used.getEntireRow().setRowHidden(false);
  used.getEntireColumn().setColumnHidden(false);
}
`,
  },
  {
    id: 'freeze',
    name: 'تجميد التحديد',
    description: 'يجمّد الصفوف والأعمدة التي فوق التحديد وقبله.',
    code: `${MAIN_HEADER}
  const sheet = workbook.getActiveWorksheet();
  sheet.getFreezePanes().freezeAt(workbook.getSelectedRange());
}
`,
  },
  {
    id: 'subtable',
    name: 'جدول فرعي من التحديد',
    description: 'ينسخ التحديد إلى ورقة جديدة ويجعله جدولًا.',
    code: `${MAIN_HEADER}
  const values = workbook.getSelectedRange().getValues();
  const sheet = workbook.addWorksheet();
  const target = sheet.getRangeByIndexes(0, 0, values.length, values[0].length);
  target.setValues(values);
  sheet.addTable(target.getAddress(), true);
  sheet.activate();
}
`,
  },
  {
    id: 'links',
    name: 'إزالة الارتباطات التشعبية من الورقة',
    description: 'يزيل كل الارتباطات من خلايا الورقة الحالية ويُبقي نصوصها.',
    code: `${MAIN_HEADER}
  const used = workbook.getActiveWorksheet().getUsedRange();
  if (!used) return;
  let count = 0;
  for (let r = 0; r < used.getRowCount(); r++) {
    for (let c = 0; c < used.getColumnCount(); c++) {
      const cell = used.getCell(r, c);
      if (!cell.getHyperlink()) continue;
      cell.clear(ExcelScript.ClearApplyTo.hyperlinks);
      count++;
    }
  }
  console.log("${trWith('أُزيل {0} ارتباط', '" + count + "')}");
}
`,
  },
  {
    id: 'empty',
    name: 'عدّ الصفوف الفارغة',
    description: 'يعدّ الصفوف الفارغة تمامًا داخل البيانات في كل ورقة.',
    code: `${MAIN_HEADER}
  for (const sheet of workbook.getWorksheets()) {
    const used = sheet.getUsedRange();
    if (!used) continue;
    const empty = used.getValues().filter(row => row.every(value => value === ""));
    console.log(sheet.getName() + ": " + empty.length);
  }
}
`,
  },
  {
    id: 'json',
    name: 'إرجاع بيانات الجدول بصيغة JSON',
    description: 'يقرأ أول جدول في الورقة ويُرجع صفوفه كائنات JSON.',
    code: `function main(workbook: ExcelScript.Workbook): object[] {
  const table = workbook.getActiveWorksheet().getTables()[0];
  if (!table) throw new Error("${tr('لا يوجد جدول في هذه الورقة')}");
  const [keys, ...rows] = table.getRange().getValues();
  return rows.map(row => Object.fromEntries(keys.map((key, c) => [String(key), row[c]])));
}
`,
  },
]
