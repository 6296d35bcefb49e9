// Function information: the arguments and a line on what each of the most used functions does, and the groups
// in which functions are offered.

/** Argument list, with ", " between arguments, and description. */
export const FUNCTION_INFO: Readonly<Record<string, readonly [args: string, description: string]>> = {
  SUM: ['number1, [number2], …', 'يجمع الأرقام.'],
  AVERAGE: ['number1, [number2], …', 'متوسط الأرقام.'],
  COUNT: ['value1, [value2], …', 'عدد الخلايا التي تحتوي على أرقام.'],
  COUNTA: ['value1, [value2], …', 'عدد الخلايا غير الفارغة.'],
  COUNTBLANK: ['range', 'عدد الخلايا الفارغة في نطاق.'],
  MAX: ['number1, [number2], …', 'أكبر رقم.'],
  MIN: ['number1, [number2], …', 'أصغر رقم.'],
  IF: ['logical_test, value_if_true, [value_if_false]', 'يعطي قيمة إذا تحقق الشرط وأخرى إذا لم يتحقق.'],
  IFS: ['logical_test1, value_if_true1, …', 'يعطي القيمة التي تقابل أول شرط يتحقق.'],
  IFERROR: ['value, value_if_error', 'يعطي قيمة بديلة إذا كانت النتيجة خطأ.'],
  IFNA: ['value, value_if_na', 'يعطي قيمة بديلة إذا كانت النتيجة #N/A.'],
  AND: ['logical1, [logical2], …', 'صحيح إذا تحققت كل الشروط.'],
  OR: ['logical1, [logical2], …', 'صحيح إذا تحقق شرط واحد على الأقل.'],
  NOT: ['logical', 'يعكس قيمة الشرط.'],
  XOR: ['logical1, [logical2], …', 'صحيح إذا تحقق عدد فردي من الشروط.'],
  SWITCH: ['expression, value1, result1, …, [default]', 'يقارن قيمة بقائمة ويعطي النتيجة المطابقة.'],
  SUMIF: ['range, criteria, [sum_range]', 'يجمع الخلايا التي تحقق شرطًا.'],
  SUMIFS: ['sum_range, criteria_range1, criteria1, …', 'يجمع الخلايا التي تحقق عدة شروط.'],
  COUNTIF: ['range, criteria', 'عدد الخلايا التي تحقق شرطًا.'],
  COUNTIFS: ['criteria_range1, criteria1, …', 'عدد الخلايا التي تحقق عدة شروط.'],
  AVERAGEIF: ['range, criteria, [average_range]', 'متوسط الخلايا التي تحقق شرطًا.'],
  AVERAGEIFS: ['average_range, criteria_range1, criteria1, …', 'متوسط الخلايا التي تحقق عدة شروط.'],
  MAXIFS: ['max_range, criteria_range1, criteria1, …', 'أكبر قيمة بين الخلايا التي تحقق الشروط.'],
  MINIFS: ['min_range, criteria_range1, criteria1, …', 'أصغر قيمة بين الخلايا التي تحقق الشروط.'],
  VLOOKUP: [
    'lookup_value, table_array, col_index_num, [range_lookup]',
    'يبحث عن قيمة في أول عمود من جدول ويعطي ما يقابلها من عمود آخر.',
  ],
  HLOOKUP: [
    'lookup_value, table_array, row_index_num, [range_lookup]',
    'يبحث عن قيمة في أول صف من جدول ويعطي ما يقابلها من صف آخر.',
  ],
  XLOOKUP: [
    'lookup_value, lookup_array, return_array, [if_not_found], [match_mode]',
    'يبحث عن قيمة في نطاق ويعطي المقابل لها من نطاق آخر.',
  ],
  LOOKUP: ['lookup_value, lookup_vector, [result_vector]', 'يبحث عن قيمة في نطاق مرتب.'],
  INDEX: ['array, row_num, [column_num]', 'القيمة التي في صف وعمود محددين من نطاق.'],
  MATCH: ['lookup_value, lookup_array, [match_type]', 'موضع قيمة في نطاق.'],
  CHOOSE: ['index_num, value1, [value2], …', 'يختار قيمة من قائمة حسب رقمها.'],
  OFFSET: ['reference, rows, cols, [height], [width]', 'مرجع يبعد عن خلية بعدد من الصفوف والأعمدة.'],
  INDIRECT: ['ref_text, [a1]', 'المرجع المكتوب في نص.'],
  ROW: ['[reference]', 'رقم صف المرجع.'],
  COLUMN: ['[reference]', 'رقم عمود المرجع.'],
  ROWS: ['array', 'عدد الصفوف في نطاق.'],
  COLUMNS: ['array', 'عدد الأعمدة في نطاق.'],
  TRANSPOSE: ['array', 'يجعل الصفوف أعمدة والأعمدة صفوفًا.'],
  UNIQUE: ['array, [by_col], [exactly_once]', 'القيم المختلفة في نطاق بلا تكرار.'],
  SORT: ['array, [sort_index], [sort_order], [by_col]', 'يرتّب محتوى نطاق.'],
  FILTER: ['array, include, [if_empty]', 'الصفوف التي تحقق شرطًا.'],
  SEQUENCE: ['rows, [columns], [start], [step]', 'سلسلة من الأرقام المتتالية.'],
  ROUND: ['number, num_digits', 'يقرّب رقمًا إلى عدد من المنازل.'],
  ROUNDUP: ['number, num_digits', 'يقرّب رقمًا بعيدًا عن الصفر.'],
  ROUNDDOWN: ['number, num_digits', 'يقرّب رقمًا نحو الصفر.'],
  INT: ['number', 'يقرّب رقمًا نزولًا إلى عدد صحيح.'],
  TRUNC: ['number, [num_digits]', 'يحذف الكسر من رقم.'],
  ABS: ['number', 'القيمة المطلقة لرقم.'],
  MOD: ['number, divisor', 'باقي القسمة.'],
  POWER: ['number, power', 'رقم مرفوع إلى أس.'],
  SQRT: ['number', 'الجذر التربيعي لرقم.'],
  PRODUCT: ['number1, [number2], …', 'يضرب الأرقام.'],
  SUMPRODUCT: ['array1, [array2], …', 'يضرب القيم المتقابلة في نطاقات ثم يجمع النتائج.'],
  RAND: ['', 'رقم عشوائي بين 0 و1.'],
  RANDBETWEEN: ['bottom, top', 'عدد صحيح عشوائي بين رقمين.'],
  PI: ['', 'قيمة ط (π).'],
  CEILING: ['number, significance', 'يقرّب رقمًا صعودًا إلى أقرب مضاعف.'],
  FLOOR: ['number, significance', 'يقرّب رقمًا نزولًا إلى أقرب مضاعف.'],
  MROUND: ['number, multiple', 'يقرّب رقمًا إلى أقرب مضاعف.'],
  SUBTOTAL: ['function_num, ref1, …', 'مجموع فرعي بدالة محددة.'],
  MEDIAN: ['number1, [number2], …', 'القيمة التي في وسط الأرقام.'],
  MODE: ['number1, [number2], …', 'أكثر الأرقام تكرارًا.'],
  STDEV: ['number1, [number2], …', 'الانحراف المعياري لعينة.'],
  'STDEV.S': ['number1, [number2], …', 'الانحراف المعياري لعينة.'],
  'STDEV.P': ['number1, [number2], …', 'الانحراف المعياري لكل القيم.'],
  VAR: ['number1, [number2], …', 'تباين عينة.'],
  LARGE: ['array, k', 'أكبر قيمة حسب ترتيبها.'],
  SMALL: ['array, k', 'أصغر قيمة حسب ترتيبها.'],
  RANK: ['number, ref, [order]', 'ترتيب رقم بين أرقام.'],
  PERCENTILE: ['array, k', 'القيمة التي تقع عند نسبة من الأرقام.'],
  CORREL: ['array1, array2', 'معامل الارتباط بين نطاقين.'],
  CONCAT: ['text1, [text2], …', 'يدمج النصوص.'],
  CONCATENATE: ['text1, [text2], …', 'يدمج النصوص.'],
  TEXTJOIN: ['delimiter, ignore_empty, text1, …', 'يدمج النصوص بفاصل.'],
  LEFT: ['text, [num_chars]', 'أول حروف النص.'],
  RIGHT: ['text, [num_chars]', 'آخر حروف النص.'],
  MID: ['text, start_num, num_chars', 'حروف من وسط النص.'],
  LEN: ['text', 'عدد حروف النص.'],
  FIND: ['find_text, within_text, [start_num]', 'موضع نص داخل نص آخر مع مراعاة حالة الأحرف.'],
  SEARCH: ['find_text, within_text, [start_num]', 'موضع نص داخل نص آخر.'],
  REPLACE: ['old_text, start_num, num_chars, new_text', 'يستبدل جزءًا من النص حسب موضعه.'],
  SUBSTITUTE: ['text, old_text, new_text, [instance_num]', 'يستبدل نصًا بنص آخر.'],
  UPPER: ['text', 'يحوّل الأحرف إلى كبيرة.'],
  LOWER: ['text', 'يحوّل الأحرف إلى صغيرة.'],
  PROPER: ['text', 'يجعل أول حرف من كل كلمة كبيرًا.'],
  TRIM: ['text', 'يحذف المسافات الزائدة.'],
  TEXT: ['value, format_text', 'يكتب قيمة بتنسيق محدد.'],
  VALUE: ['text', 'يحوّل نصًا إلى رقم.'],
  REPT: ['text, number_times', 'يكرر نصًا.'],
  EXACT: ['text1, text2', 'يتحقق من تطابق نصين تمامًا.'],
  TODAY: ['', 'تاريخ اليوم.'],
  NOW: ['', 'التاريخ والوقت الآن.'],
  DATE: ['year, month, day', 'تاريخ من سنة وشهر ويوم.'],
  TIME: ['hour, minute, second', 'وقت من ساعة ودقيقة وثانية.'],
  YEAR: ['serial_number', 'سنة التاريخ.'],
  MONTH: ['serial_number', 'شهر التاريخ.'],
  DAY: ['serial_number', 'يوم التاريخ.'],
  HOUR: ['serial_number', 'الساعة من الوقت.'],
  MINUTE: ['serial_number', 'الدقيقة من الوقت.'],
  WEEKDAY: ['serial_number, [return_type]', 'رقم اليوم في الأسبوع.'],
  WEEKNUM: ['serial_number, [return_type]', 'رقم الأسبوع في السنة.'],
  EDATE: ['start_date, months', 'تاريخ بعد عدد من الشهور أو قبله.'],
  EOMONTH: ['start_date, months', 'آخر يوم في شهر قادم أو سابق.'],
  DATEDIF: ['start_date, end_date, unit', 'الفرق بين تاريخين بالأيام أو الشهور أو السنوات.'],
  DAYS: ['end_date, start_date', 'عدد الأيام بين تاريخين.'],
  NETWORKDAYS: ['start_date, end_date, [holidays]', 'عدد أيام العمل بين تاريخين.'],
  WORKDAY: ['start_date, days, [holidays]', 'تاريخ بعد عدد من أيام العمل.'],
  DATEVALUE: ['date_text', 'يحوّل نصًا إلى تاريخ.'],
  PMT: ['rate, nper, pv, [fv], [type]', 'القسط الدوري لقرض.'],
  FV: ['rate, nper, pmt, [pv], [type]', 'القيمة المستقبلية لاستثمار.'],
  PV: ['rate, nper, pmt, [fv], [type]', 'القيمة الحالية لاستثمار.'],
  NPV: ['rate, value1, [value2], …', 'صافي القيمة الحالية لدفعات.'],
  IRR: ['values, [guess]', 'معدل العائد الداخلي.'],
  RATE: ['nper, pmt, pv, [fv], [type], [guess]', 'معدل الفائدة لكل فترة.'],
  NPER: ['rate, pmt, pv, [fv], [type]', 'عدد فترات السداد.'],
  IPMT: ['rate, per, nper, pv, [fv], [type]', 'جزء الفائدة من قسط.'],
  PPMT: ['rate, per, nper, pv, [fv], [type]', 'جزء أصل الدين من قسط.'],
  SLN: ['cost, salvage, life', 'إهلاك القسط الثابت لفترة واحدة.'],
  ISBLANK: ['value', 'يتحقق من أن الخلية فارغة.'],
  ISNUMBER: ['value', 'يتحقق من أن القيمة رقم.'],
  ISTEXT: ['value', 'يتحقق من أن القيمة نص.'],
  ISERROR: ['value', 'يتحقق من أن القيمة خطأ.'],
  ISNA: ['value', 'يتحقق من أن القيمة هي #N/A.'],
  ISEVEN: ['number', 'يتحقق من أن الرقم زوجي.'],
  ISODD: ['number', 'يتحقق من أن الرقم فردي.'],
  ISFORMULA: ['reference', 'يتحقق من أن الخلية تحتوي على صيغة.'],
  NA: ['', 'قيمة الخطأ #N/A.'],
  TYPE: ['value', 'رقم يدل على نوع القيمة.'],
  CONVERT: ['number, from_unit, to_unit', 'يحوّل رقمًا من وحدة قياس إلى أخرى.'],
  DEC2BIN: ['number, [places]', 'يحوّل رقمًا عشريًا إلى ثنائي.'],
  DEC2HEX: ['number, [places]', 'يحوّل رقمًا عشريًا إلى ست عشري.'],
  ROMAN: ['number, [form]', 'يكتب رقمًا بالأرقام الرومانية.'],
}

export interface FunctionCategory {
  id: string
  label: string
  names: readonly string[]
}

const words = (text: string) => text.trim().split(/\s+/)

export const FUNCTION_CATEGORIES: readonly FunctionCategory[] = [
  {
    id: 'common',
    label: 'الأكثر استخدامًا',
    names: words(`
      SUM AVERAGE IF COUNT MAX MIN VLOOKUP XLOOKUP SUMIF COUNTIF IFERROR ROUND CONCAT TODAY
    `),
  },
  {
    id: 'financial',
    label: 'مالية',
    names: words(`
      PMT FV PV NPV IRR RATE NPER IPMT PPMT SLN DB DDB SYD XNPV XIRR MIRR EFFECT NOMINAL CUMIPMT
      CUMPRINC DOLLARDE DOLLARFR
    `),
  },
  {
    id: 'logical',
    label: 'منطقية',
    names: words(`
      IF IFS IFERROR IFNA AND OR NOT XOR SWITCH TRUE FALSE
    `),
  },
  {
    id: 'text',
    label: 'نصوص',
    names: words(`
      CONCAT CONCATENATE TEXTJOIN LEFT RIGHT MID LEN FIND SEARCH REPLACE SUBSTITUTE UPPER LOWER PROPER
      TRIM CLEAN TEXT VALUE REPT EXACT CHAR CODE UNICHAR UNICODE FIXED DOLLAR T NUMBERVALUE
    `),
  },
  {
    id: 'date',
    label: 'التاريخ والوقت',
    names: words(`
      TODAY NOW DATE TIME YEAR MONTH DAY HOUR MINUTE SECOND WEEKDAY WEEKNUM ISOWEEKNUM EDATE EOMONTH
      DATEDIF DAYS DAYS360 NETWORKDAYS WORKDAY DATEVALUE TIMEVALUE YEARFRAC
    `),
  },
  {
    id: 'lookup',
    label: 'البحث والمراجع',
    names: words(`
      VLOOKUP HLOOKUP XLOOKUP LOOKUP INDEX MATCH CHOOSE OFFSET INDIRECT ROW COLUMN ROWS COLUMNS
      TRANSPOSE UNIQUE SORT FILTER SEQUENCE VSTACK HSTACK TAKE DROP CHOOSEROWS CHOOSECOLS
    `),
  },
  {
    id: 'math',
    label: 'رياضيات ومثلثات',
    names: words(`
      SUM SUMIF SUMIFS SUMPRODUCT PRODUCT ROUND ROUNDUP ROUNDDOWN INT TRUNC ABS MOD POWER SQRT EXP LN
      LOG LOG10 PI RAND RANDBETWEEN CEILING FLOOR MROUND EVEN ODD SIGN GCD LCM FACT COMBIN PERMUT
      SUBTOTAL AGGREGATE SIN COS TAN ASIN ACOS ATAN ATAN2 DEGREES RADIANS ROMAN ARABIC SUMSQ MMULT
    `),
  },
  {
    id: 'statistical',
    label: 'إحصائية',
    names: words(`
      AVERAGE AVERAGEA AVERAGEIF AVERAGEIFS COUNT COUNTA COUNTBLANK COUNTIF COUNTIFS MAX MAXA MAXIFS MIN
      MINA MINIFS MEDIAN MODE STDEV STDEV.S STDEV.P VAR VAR.S VAR.P LARGE SMALL RANK PERCENTILE QUARTILE
      CORREL FORECAST SLOPE INTERCEPT RSQ GEOMEAN HARMEAN FREQUENCY NORMDIST TREND
    `),
  },
  {
    id: 'information',
    label: 'معلومات',
    names: words(`
      ISBLANK ISNUMBER ISTEXT ISERROR ISERR ISNA ISEVEN ISODD ISLOGICAL ISNONTEXT ISFORMULA ISREF NA
      TYPE N
    `),
  },
  {
    id: 'engineering',
    label: 'هندسية',
    names: words(`
      CONVERT DEC2BIN DEC2HEX DEC2OCT BIN2DEC BIN2HEX HEX2DEC HEX2BIN OCT2DEC BITAND BITOR BITXOR DELTA
      GESTEP ERF COMPLEX IMABS IMSUM IMPRODUCT
    `),
  },
]
