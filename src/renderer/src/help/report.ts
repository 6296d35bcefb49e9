// What goes to whoever runs the server, and what is said when it did not arrive. Nothing of a document's content.

import { bridge } from '../../../bridge'
import { tr, trWith } from '../i18n'
import { ApiError } from '../lib/serverClient'

export interface SupportContext {
  app: string
  pages: number // or sheets, or slides
  words: number
  view: string
  zoom: number // 1 is 100 %
  online: boolean
  local: boolean
  server: string
  /** A line about the open file in the interface language, in place of the one about pages and words. */
  summary?: string
}

const ERROR_TEXT: Record<string, string> = {
  offline: 'لا يوجد اتصال بالخادم الآن. حاول بعد قليل.',
  too_many: 'أرسلت رسائل كثيرة في الساعة الأخيرة. حاول لاحقًا.',
  too_large: 'لقطة الشاشة كبيرة. أرسل بدونها.',
}

export function errorText(error: unknown): string {
  const isKnown = error instanceof ApiError && Object.hasOwn(ERROR_TEXT, error.code)
  return isKnown ? ERROR_TEXT[error.code] : 'تعذّر الإرسال. حاول مرة أخرى.'
}

const serverName = ({ local, server }: SupportContext) =>
  local ? tr('محلي على هذا الجهاز') : URL.parse(server)?.host || tr('محلي')

export async function buildReport(context: SupportContext): Promise<string> {
  const host = await bridge?.diagnostics()
  if (!host) return ''
  const { app, pages, words, view, zoom, online, summary } = context
  const crashes = host.crashes.length
    ? [tr('آخر توقفات البرنامج:'), ...host.crashes]
    : [tr('لا توقفات مسجلة.')]
  return [
    `${app} ${host.app}`,
    `${host.shell.replace('/', ' ')} · Chromium ${host.engine} · Node ${host.runtime}`,
    trWith('{0} {1} {2} · اللغة {3}', host.platform, host.release, host.arch, host.locale),
    trWith('الذاكرة: {0} ميغابايت · الشاشة {1}×{2}', host.memoryMb, screen.width, screen.height),
    trWith('الخادم: {0} · {1}', serverName(context), tr(online ? 'متصل' : 'غير متصل')),
    summary ??
      trWith(
        'المستند المفتوح: {0} صفحة، {1} كلمة، عرض {2}، تكبير {3}%',
        pages,
        words,
        view,
        Math.round(zoom * 100),
      ),
    ...crashes,
  ].join('\n')
}
