// Program updates: looks for a newer version, downloads it, and has it ready for the end of the run.
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { UpdateInfo } from '../../bridge'
import { JsonFile } from '../files'
import { downloadRelease, isNewer, newestRelease, type Release } from './feed'

export interface UpdatesSetup {
  /** Null where updates are not possible. */
  feed: string | null
  /** The data folder. */
  folder: string
  /** The version that runs. */
  version: string
  onChange: (info: UpdateInfo) => void
}

const BUSY = new Set<UpdateInfo['status']>(['checking', 'downloading', 'ready'])

export class Updates {
  info: UpdateInfo = { status: 'off', enabled: true, version: null, percent: 0 }
  /** Downloaded and checked; it stays so until the program ends. */
  ready: { release: Release; path: string } | null = null
  private readonly settings: JsonFile<{ enabled: boolean }>
  private readonly downloads: string

  constructor(private readonly setup: UpdatesSetup) {
    this.settings = new JsonFile(join(setup.folder, 'updates.json'), (value: any) => ({
      enabled: value?.enabled !== false,
    }))
    this.downloads = join(setup.folder, 'updates')
    if (setup.feed) this.info.status = 'idle'
  }

  /** Reads the user's choice. */
  async load(): Promise<void> {
    this.info = { ...this.info, ...(await this.settings.read()) }
  }

  async checkIfEnabled(): Promise<void> {
    if (this.info.enabled) await this.check()
  }

  async check(): Promise<void> {
    const { feed, version } = this.setup
    if (!feed || BUSY.has(this.info.status)) return
    this.change({ status: 'checking' })
    try {
      const release = await newestRelease(feed)
      if (!isNewer(release.version, version)) {
        await rm(this.downloads, { recursive: true, force: true }) // what was installed
        this.change({ status: 'latest', version: null, percent: 0 })
        return
      }
      this.change({ status: 'downloading', version: release.version, percent: 0 })
      const path = await downloadRelease(feed, release, this.downloads, percent => {
        if (percent !== this.info.percent) this.change({ percent })
      })
      this.ready = { release, path }
      this.change({ status: 'ready', percent: 100 })
    } catch (error) {
      console.error('[update]', error instanceof Error ? error.message : error)
      this.change({ status: 'error' })
    }
  }

  /** Answers the state after the change. */
  async setEnabled(enabled: boolean): Promise<UpdateInfo> {
    // The choice counts for this run even when it cannot be kept.
    await this.settings.write({ enabled }).catch(error => console.error('[update]', error))
    this.change({ enabled })
    if (enabled) void this.check()
    return this.info
  }

  private change(next: Partial<UpdateInfo>) {
    this.info = { ...this.info, ...next }
    this.setup.onChange(this.info)
  }
}
