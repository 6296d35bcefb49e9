// Video export: a presentation plays in a page that nobody sees, and its pictures go to the page that asked.
import type { Film } from '../shell/hidden'
import { type Guest, PAGE_ORIGIN } from './door'
import type { Host } from './host'

const QUALITY = 88
/** After the last report, for the last frames. */
const END_MS = 300

interface Job {
  id: number
  owner: Guest
  stage: Guest
  payload: Uint8Array
  film: Film | null
}

const clamp = (value: unknown, low: number, high: number) =>
  Math.min(high, Math.max(low, Math.round(Number(value)) || low))

export function videoService({ door, hidden, scriptFor }: Host): void {
  const jobs = new Map<number, Job>()
  let lastId = 0

  const jobOf = (stage: Guest) => [...jobs.values()].find(job => job.stage === stage)

  function end(job: Job) {
    if (!jobs.delete(job.id)) return
    job.film?.stop()
    job.stage.leave()
  }

  door.handle('video:start', async (owner, { width, height, payload }) => {
    const stage = door.invite(new URL(`${PAGE_ORIGIN}/point/?app=point&export=video`))
    const job: Job = { id: ++lastId, owner, stage, payload, film: null }
    jobs.set(job.id, job)
    owner.onGone(() => end(job))
    try {
      job.film = await hidden.film({
        url: stage.url.href,
        script: scriptFor(stage),
        width: clamp(width, 320, 3840),
        height: clamp(height, 240, 2160),
        quality: QUALITY,
        onFrame: jpeg => owner.tell('video:frame', jpeg),
        onEnd: () => end(job),
      })
    } catch (error) {
      end(job)
      throw error
    }
    if (!jobs.has(job.id)) job.film.stop() // the owner left while the page opened
    return job.id
  })

  door.handle('video:cancel', (owner, id) => {
    const job = jobs.get(id)
    if (job?.owner === owner) end(job)
  })

  door.handle('video:payload', stage => jobOf(stage)?.payload ?? null)

  door.hear('video:report', (stage, report) => {
    const job = jobOf(stage)
    if (!job) return
    job.owner.tell('video:report', report)
    if (report?.kind === 'done') setTimeout(() => end(job), END_MS)
  })
}
