// An online video in a document: a poster that links to it.

import { bridge } from '../../../../../bridge'
import { trWith } from '../../../i18n'
import { EXAMPLE_VIDEO, thumbnailAddress, youtubeId } from '../../../lib/videoService'
import { dataUrl } from '../../../office'
import { loadPicture } from '../../../pictures'
import type { EditorContext } from '../../actions'
import { insertObject } from './insertion'

/**
 * Inserts a poster for a web video. It is drawn on a canvas, from the video's thumbnail if there
 * is one and otherwise from the address on a dark ground, with a play button on top. The result is
 * an image node with a JPEG data address and a link mark that leads to the video. Addresses that
 * do not begin with http or https are refused before anything is fetched.
 */
const WIDTH = 480
const HEIGHT = 270
const LONGEST_TITLE = 54

/** Null where the service has none, or cannot be reached: the poster does without. */
async function thumbnailOf(address: string): Promise<string | null> {
  const id = youtubeId(address)
  // Without an id nothing is fetched, and the result is null.
  const fetched = id && (await bridge?.fetchImage(thumbnailAddress(id)))
  return fetched ? dataUrl(fetched.mime, fetched.data) : null
}

async function videoCover(thumbnail: string | null, title: string) {
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#1d2733'
  pen.fillRect(0, 0, WIDTH, HEIGHT)
  if (thumbnail) {
    // A thumbnail that does not load is logged here and not thrown, so the poster is still made,
    // with the button on the plain ground.
    await loadPicture(thumbnail).then(
      picture => pen.drawImage(picture, 0, 0, WIDTH, HEIGHT),
      error => console.warn('[video]', error),
    )
  } else {
    pen.fillStyle = '#ffffff'
    pen.font = "600 16px 'Segoe UI', Tahoma, sans-serif"
    pen.textAlign = 'center'
    pen.direction = 'ltr' // an address begins with Latin letters
    pen.fillText(title.slice(0, LONGEST_TITLE), WIDTH / 2, 242, WIDTH - 16)
  }
  pen.fillStyle = 'rgb(0 0 0 / 65%)'
  // Nothing above leaves a path on the canvas, so the circle is alone in its own. Another path
  // drawn earlier would be filled along with it.
  pen.arc(WIDTH / 2, HEIGHT / 2, 36, 0, 2 * Math.PI)
  pen.fill()
  pen.fillStyle = '#ffffff'
  // Written for 480 by 270: the tip is at height 135, the middle. It must change with `WIDTH` and
  // `HEIGHT`.
  pen.fill(new Path2D('M228 117L260 135L228 153Z'))
  return { src: canvas.toDataURL('image/jpeg', 0.88), width: WIDTH, height: HEIGHT }
}

export async function askVideo({ editor, actions: { dialogs, toast } }: EditorContext): Promise<void> {
  const answer = await dialogs.form(
    'فيديو عبر الإنترنت',
    [{ name: 'address', label: 'رابط الفيديو', dir: 'ltr', placeholder: EXAMPLE_VIDEO }],
    'إدراج',
  )
  const href = answer?.address.trim()
  if (!href) return
  if (!/^https?:\/\//i.test(href)) return dialogs.info('رابط غير صالح', 'يجب أن يبدأ الرابط بـ https://')
  const poster = {
    type: 'image',
    attrs: { ...(await videoCover(await thumbnailOf(href), href)), alt: trWith('فيديو: {0}', href) },
    marks: [{ type: 'link', attrs: { href } }],
  }
  if (!insertObject(editor, poster)) return
  editor.commands.unsetMark('link') // what is typed next is no part of it
  toast('لتشغيل الفيديو: Ctrl مع النقر عليه')
}
