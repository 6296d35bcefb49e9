// What the user is told when the documents of this computer cannot be reached.

import { bridge, type LocalTrouble } from '../../../bridge'

export const TROUBLES: Record<LocalTrouble, string> = {
  damaged: 'تعذّر فتح مستندات هذا الجهاز لأن قاعدة بياناتها تالفة، ولم يُحذف منها شيء.',
  disk: 'تعذّر فتح مستندات هذا الجهاز لأن القرص ممتلئ أو يرفض الكتابة، ولم يُحذف منها شيء. أفرغ بعض المساحة، فتُفتح من تلقاء نفسها.',
  emptied:
    'كانت قاعدة بيانات هذا الجهاز فارغة. تعود المستندات التي فُتحت عليه من نسخها المحلية، دون سجل نسخها السابقة.',
  replaced:
    'كانت قاعدة بيانات هذا الجهاز تالفة، فوُضعت جانبًا ولم يُحذف منها شيء. تعود المستندات التي فُتحت عليه من نسخها المحلية، دون سجل نسخها السابقة.',
}
export const RETURNING_TITLE = 'استعادة المستندات'
/** There is a session, and the documents come back to it. */
export const areReturning = (trouble: LocalTrouble | null): trouble is 'emptied' | 'replaced' =>
  trouble === 'emptied' || trouble === 'replaced'

export async function askTrouble(): Promise<LocalTrouble | null> {
  try {
    return (await bridge?.localTrouble()) ?? null
  } catch (error) {
    console.error('[session]', error)
    return null
  }
}
