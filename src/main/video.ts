// Video export: a presentation plays in a page that nobody sees, and its pictures go to the page that asked.
import type { VideoReport } from '../bridge'
import type { Size } from '../shell/types'
import { type Guest, PAGE_ORIGIN } from './door'
import { FramePacer } from './framePacer'
import type { Host } from './host'
import { language } from './i18n'

const QUALITY = 88
const READY_MS = 120_000

/**
 * Zero and what is no number fall back to the low end. For a width between 320 and 3840, 5000
 * gives 3840 and undefined gives 320.
 */
const clamp = (value: unknown, low: number, high: number) =>
  Math.min(high, Math.max(low, Math.round(Number(value)) || low))

/** The hidden browser has a profile of its own, where nobody ever chose a language. */
const languageScript = () =>
  `if (location.origin === '${PAGE_ORIGIN}') localStorage.setItem('quorvel.lang', '${language()}');`

/**
 * One export, from the invitation of its stage to the last report. The owner is the page that
 * asked, the stage the page that plays. The ending signal marks the job as over: once it is
 * aborted, neither pictures nor reports go to the owner.
 */
class Job {
  /** When the stage stood ready: what it painted before is no part of the video. */
  private readyAt = Number.POSITIVE_INFINITY
  private readonly ending = new AbortController()
  /**
   * Starts with the job itself, so the time the hidden browser takes to start counts too. The
   * ready report or the end of the job stops it.
   */
  private readonly patience = setTimeout(() => this.fail('the stage did not get ready'), READY_MS)
  private readonly frames = new FramePacer((jpeg, at) => {
    if (!this.ending.signal.aborted) this.owner.tell('video:frame', jpeg, at)
  })

  constructor(
    readonly owner: Guest,
    readonly stage: Guest,
    readonly payload: Uint8Array,
  ) {
    // Tying the listener to the ending signal removes it from the owner's page when the job ends
    // first.
    owner.page.addEventListener('abort', () => this.end(), { signal: this.ending.signal })
  }

  async film({ hidden, scriptFor }: Host, size: Size): Promise<void> {
    const film = await hidden.film({
      ...size,
      url: this.stage.url.href,
      script: languageScript() + scriptFor(this.stage),
      quality: QUALITY,
      // Until the ready report readyAt is infinite, so no picture passes; afterwards those with an
      // earlier time are still dropped.
      onFrame: (jpeg, at) => at >= this.readyAt && this.frames.add(jpeg, at),
      onFailure: reason => this.fail(reason),
    })
    // The job may have ended while the film was starting. Its abort event is then over and a
    // listener would never run, so the film is stopped directly.
    if (this.ending.signal.aborted) film.stop()
    else this.ending.signal.addEventListener('abort', film.stop)
  }

  report(report: VideoReport, at: number): void {
    if (this.ending.signal.aborted) return
    if (report.kind === 'ready') {
      this.readyAt = at
      clearTimeout(this.patience)
    }
    const isLast = report.kind === 'done' || report.kind === 'failed'
    // Flushing comes before the last report, and the end after it: once the job has ended, the
    // pacer's pictures are no longer passed on.
    if (isLast) this.frames.flush()
    this.owner.tell('video:report', report, at)
    if (isLast) this.end()
  }

  /**
   * Takes the same way as a failure reported by the stage, so the owner hears of it and the job
   * ends. After the end it does nothing.
   */
  fail(reason: unknown): void {
    if (!this.ending.signal.aborted) console.error('[video]', reason)
    this.report({ kind: 'failed' }, Date.now())
  }

  /**
   * Can be called repeatedly: cancelling, the last report and the owner's leaving all come here,
   * and the first one does the work.
   */
  end(): void {
    if (this.ending.signal.aborted) return
    clearTimeout(this.patience)
    this.ending.abort()
    this.stage.leave()
  }
}

export function videoService(host: Host): void {
  const { door } = host
  const jobs = new Map<number, Job>()
  let lastId = 0

  // Finds a job by the identity of its stage; for any other page it gives undefined, so that page
  // gets a null payload and its reports are ignored.
  const jobOf = (stage: Guest) => [...jobs.values()].find(job => job.stage === stage)

  door.handle('video:start', (owner, { width, height, payload }) => {
    if (owner.page.aborted) throw new Error('the page has gone')
    const stage = door.invite(new URL(`${PAGE_ORIGIN}/point/?app=point&export=video`))
    const id = ++lastId
    const job = new Job(owner, stage, payload)
    jobs.set(id, job)
    stage.onGone(() => jobs.delete(id))
    const size = { width: clamp(width, 320, 3840), height: clamp(height, 240, 2160) }
    // Not awaited, so the owner has its id without waiting for the film to start; a failed start
    // reaches it as a report.
    job.film(host, size).catch(error => job.fail(error))
    return id
  })

  door.handle('video:cancel', (owner, id) => {
    const job = jobs.get(id)
    // An id alone is not enough: a page can cancel only the jobs it started.
    if (job?.owner === owner) job.end()
  })

  door.handle('video:payload', stage => jobOf(stage)?.payload ?? null)
  door.hear('video:report', (stage, report, at) => jobOf(stage)?.report(report, at))
}
