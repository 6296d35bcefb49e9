// The gallery's lessons, and its templates for school and research.
import {
  ask,
  BLUE,
  band,
  big,
  bullets,
  doc,
  GREEN,
  GREY,
  gap,
  heading,
  PLUM,
  p,
  pageBreak,
  T,
  table,
  tableOfContents,
  type WordTemplate,
  white,
} from './blocks'

/**
 * Nothing here goes through ask: the sentences are there to be read and practised on, so they must
 * not behave as prompts. The subtitle promises four steps, which are the four level 2 headings;
 * change the number when adding or removing one. The texts quote tabs and commands such as Home,
 * Insert and Save As, so they have to follow the interface in both languages. As the first entry
 * of WORD_GALLERY, this template comes right after the blank document in startTemplates.
 */
export const tour: WordTemplate = {
  id: 'tour',
  title: T('مرحبًا بك في Quorvel', 'Welcome to Quorvel'),
  description: T('جولة قصيرة بالتجربة', 'A short hands-on tour'),
  categories: ['education'],
  content: doc(
    band(BLUE, [
      white(T('مرحبًا بك في Quorvel', 'Welcome to Quorvel'), '30pt'),
      white(
        T('أربع خطوات تجرّبها في هذه الصفحة نفسها', 'Four steps to try right on this page'),
        '13pt',
        false,
      ),
    ]),
    gap,
    heading(2, T('اكتب ونسّق', 'Type and format')),
    p(
      T(
        'حدّد كلمة من هذا السطر، ثم اجعلها غامقة أو غيّر لونها وحجمها من تبويب «الرئيسية».',
        'Select a word in this line, then make it bold or change its color and size on the Home tab.',
      ),
    ),
    heading(2, T('استخدم الأنماط', 'Use styles')),
    p(
      T(
        'ضع المؤشر في هذا السطر واختر «عنوان 1» من الأنماط. بالعناوين يبقى المستند متناسقًا، ومنها يُبنى جدول المحتويات.',
        'Put the cursor in this line and pick Heading 1 from the styles. Headings keep a document consistent, and the table of contents is built from them.',
      ),
    ),
    heading(2, T('أدرج ما تريد', 'Insert what you need')),
    bullets(
      T(
        'جدولًا: من تبويب «إدراج» اختر «جدول» ثم حجمه.',
        'A table: on the Insert tab choose Table, then its size.',
      ),
      T(
        'صورة: اختر «صور»، أو اسحب ملف الصورة إلى الصفحة.',
        'A picture: choose Pictures, or drag its file onto the page.',
      ),
      T(
        'مخططًا أو معادلة: اكتب البيانات وشاهد النتيجة قبل إدراجها.',
        'A chart or an equation: type it in and see the result before you insert it.',
      ),
    ),
    heading(2, T('احفظ وشارك', 'Save and share')),
    p(
      T(
        'يُحفظ عملك أثناء الكتابة. لترسله إلى غيرك اختر «حفظ باسم» من تبويب «ملف»، ثم صيغة Word أو PDF.',
        'Your work is saved as you type. To send it to someone, choose Save As on the File tab, then Word or PDF.',
      ),
    ),
  ),
}

/**
 * The lesson works only with real headings, as the table of contents takes its entries from them
 * and nothing is listed by hand. The headings after the page break have levels 1, 2 and 1, so by
 * the lesson's own account the second shows beneath the first. The page break must stay between
 * the table and the headings, because the opening text sends the reader to "the next page". The
 * title is made with band and white rather than heading, which keeps it apart from the headings
 * being taught.
 */
export const tocTutorial: WordTemplate = {
  id: 'toc-tutorial',
  title: T('أدرج أول جدول محتويات', 'Insert your first table of contents'),
  description: T('درس عملي بعناوين جاهزة', 'A hands-on lesson with headings'),
  categories: ['education'],
  content: doc(
    band(BLUE, [white(T('أدرج أول جدول محتويات', 'Insert your first table of contents'), '26pt')]),
    gap,
    p(
      T(
        'يُبنى الجدول التالي من عناوين المستند. غيّر عنوانًا في الصفحة التالية وشاهده يتغير هنا.',
        'The table below is built from the document’s headings. Change a heading on the next page and watch it change here.',
      ),
    ),
    tableOfContents,
    pageBreak,
    heading(1, T('ابدأ بالعناوين', 'Start with headings')),
    p(
      T(
        'كل سطر له نمط «عنوان 1» يظهر في جدول المحتويات مع رقم صفحته.',
        'Every line in the Heading 1 style appears in the table of contents with its page number.',
      ),
    ),
    heading(2, T('أضف عنوانًا فرعيًا', 'Add a subheading')),
    p(
      T(
        'اكتب سطرًا جديدًا واختر له «عنوان 2»، فيظهر تحت العنوان الذي قبله.',
        'Type a new line and give it Heading 2: it appears under the heading before it.',
      ),
    ),
    heading(1, T('تنقّل في المستند', 'Move around the document')),
    p(
      T(
        'انقر على أي سطر في جدول المحتويات لتنتقل إلى عنوانه.',
        'Click any line of the table of contents to go to its heading.',
      ),
    ),
  ),
}

/**
 * The three gaps push the title down the cover, and the page break ends the cover however many
 * lines are written on it. The sections are level 1 headings while the cover title is a large
 * paragraph, so a table of contents added later would list the sections without the title. In the
 * budget the rows below the header name one cell of three, and Total is a label without a sum. It
 * is listed under both business and education.
 */
export const grant: WordTemplate = {
  id: 'grant',
  title: T('مقترح تمويل', 'Grant proposal'),
  description: T('غلاف وأقسام المقترح', 'A cover and the proposal sections'),
  categories: ['business', 'education'],
  content: doc(
    [gap, gap, gap],
    p(big(T('مقترح تمويل', 'Grant proposal'), PLUM, '40pt')),
    ask(
      p({
        text: T('اسم المشروع — الجهة المتقدمة', 'Project name — Applying organization'),
        color: GREY,
        size: '14pt',
      }),
      p({ text: T('تاريخ التقديم', 'Date of submission'), color: GREY }),
    ),
    pageBreak,
    heading(1, T('الملخص', 'Summary')),
    ask(
      p(
        T(
          'صف المشروع ومن يستفيد منه والمبلغ المطلوب في فقرة واحدة.',
          'Describe the project, who benefits and the amount you ask for in one paragraph.',
        ),
      ),
    ),
    heading(1, T('الأهداف', 'Goals')),
    ask(
      bullets(
        T('الهدف الأول وكيف يُقاس', 'The first goal and how it is measured'),
        T('الهدف الثاني وكيف يُقاس', 'The second goal and how it is measured'),
      ),
    ),
    heading(1, T('الميزانية', 'Budget')),
    table(
      [
        [T('البند', 'Item'), T('التفاصيل', 'Details'), T('المبلغ', 'Amount')],
        [T('فريق العمل', 'Staff')],
        [T('المعدات والمواد', 'Equipment and materials')],
        [T('الإجمالي', 'Total')],
      ],
      PLUM,
      '#f3e9f3',
    ),
    heading(1, T('الجدول الزمني', 'Timeline')),
    ask(
      p(T('اذكر مراحل المشروع وموعد انتهاء كل منها.', 'List the project’s stages and when each one ends.')),
    ),
  ),
}

/**
 * The prompts speak to the teacher, not to the parents, so they go through ask and are meant to be
 * replaced before the newsletter is sent. In the bullets the subject and its topic are one string,
 * unlike the separate runs that labelled makes in business.ts, so "Reading:" is not set apart as a
 * label. The name and the school line are two bands in the same green, since only the school line
 * is a prompt. The dates table starts with two empty rows.
 */
export const newsletter: WordTemplate = {
  id: 'newsletter',
  title: T('نشرة الصف', 'Classroom newsletter'),
  description: T('أخبار ومواعيد للأهل', 'News and dates for parents'),
  categories: ['education'],
  content: doc(
    band(GREEN, [white(T('نشرة الصف', 'Classroom newsletter'), '32pt')]),
    ask(band(GREEN, [white(T('اسم المدرسة · الصف · الشهر', 'School name · Grade · Month'), '12pt', false)])),
    gap,
    heading(2, T('كلمة المعلم', 'From the teacher'), GREEN),
    ask(
      p(
        T(
          'أخبر الأهل بما جرى في الصف هذا الشهر وبما ينتظر أبناءهم.',
          'Tell parents what happened in class this month and what lies ahead.',
        ),
      ),
    ),
    heading(2, T('ما نتعلمه', 'What we are learning'), GREEN),
    ask(
      bullets(
        T('القراءة: موضوع الشهر', 'Reading: this month’s topic'),
        T('الرياضيات: موضوع الشهر', 'Math: this month’s topic'),
        T('العلوم: موضوع الشهر', 'Science: this month’s topic'),
      ),
    ),
    heading(2, T('مواعيد مهمة', 'Dates to remember'), GREEN),
    table([[T('التاريخ', 'Date'), T('المناسبة', 'Event')], [], []], GREEN, '#e9f2e7'),
  ),
}

/**
 * Each table gets as many rows as there are arrays: the first has a header of four cells and one
 * empty row for the facts of the lesson, the second a header of three and three empty rows for
 * activities. To offer room for more activities, add another empty array. The first table goes
 * without the third argument, the tint that the second one passes. Goals and assessment are
 * prompts in the form of advice or a question to the teacher, while the headings above them stay.
 */
export const lessonPlan: WordTemplate = {
  id: 'lesson-plan',
  title: T('خطة درس', 'Lesson plan'),
  description: T('أهداف وأنشطة وتقييم', 'Goals, activities and assessment'),
  categories: ['education'],
  content: doc(
    p(big(T('خطة درس', 'Lesson plan'), BLUE, '26pt')),
    table(
      [[T('المادة', 'Subject'), T('الصف', 'Grade'), T('التاريخ', 'Date'), T('المدة', 'Duration')], []],
      BLUE,
    ),
    heading(2, T('الأهداف', 'Goals'), BLUE),
    ask(
      bullets(
        T('ما يعرفه الطالب في نهاية الدرس', 'What students know by the end of the lesson'),
        T('ما يستطيع الطالب أن يفعله', 'What students are able to do'),
      ),
    ),
    heading(2, T('الأنشطة', 'Activities'), BLUE),
    table(
      [[T('الوقت', 'Time'), T('النشاط', 'Activity'), T('الوسائل', 'Materials')], [], [], []],
      BLUE,
      '#e4ecf6',
    ),
    heading(2, T('التقييم', 'Assessment'), BLUE),
    ask(p(T('كيف تعرف أن أهداف الدرس تحققت؟', 'How will you know that the goals were reached?'))),
  ),
}
