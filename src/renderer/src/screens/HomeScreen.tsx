// The start screen of the three document apps: new documents, recent files, opening and the account.

import {
  type ReactNode,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { bridge, type KnownAccount, type OpenedFile, type RecentFile, type Session } from '../../../bridge'
import type { DocKind } from '../../../common/apps'
import { isolate, tr, trWith } from '../i18n'
import { APP_NAMES, currentApp, FILE_WORDS, fileKind } from '../lib/apps'
import type { DocStore } from '../lib/docStore'
import { nameOfPath } from '../lib/fileNames'
import { readFault } from '../lib/fileWords'
import { Icon, type IconName, LanguageSwitch, Logo, useDialogs, useToast, useWindowChrome } from '../ui'
import { AccountPage } from './AccountPage'
import { OpenPage } from './OpenPage'
import { type AppStart, type OpenDocument, type OpenFlow, SCREENS, type StartTemplate } from './registry'
import { AccountNotice } from './start/AccountNotice'
import { AppSwitcher } from './start/AppSwitcher'
import { SearchBox, throughFiles } from './start/FileList'
import { type FileListProps, HomeFiles } from './start/HomeFiles'
import { NewTiles } from './start/NewTiles'
import { useStartKeys } from './start/useStartKeys'
import './start/start.css'

type Section = 'home' | 'new' | 'open' | 'account'

export interface HomeScreenProps {
  session: Session
  store: DocStore
  /**
   * Undefined while the connection is still being made, false when there is none. TopBar tells the
   * three states apart; AccountPage gets undefined as false.
   */
  online: boolean | undefined
  onOpen: OpenDocument
  onOpenPdf: (file: OpenedFile) => void
  /** The account that was signed in last, while the one of this computer is used. */
  known: KnownAccount | null
  onResume: (account: KnownAccount) => void
  onSignIn: (account: KnownAccount) => void
  /** Copies documents of this computer into the account. */
  onTakeAlong: () => void
  onLogout: () => void
  onSwitchAccount: () => void
}

const app = currentApp as DocKind // the shell never shows this screen in the PDF editor

const report = (error: unknown) => console.error('[open file]', error)

/** The app's part of this screen; the frame does not wait for it. */
function useAppStart(): AppStart | null {
  const [start, setStart] = useState<AppStart | null>(null)
  useEffect(() => {
    SCREENS[app].start().then(setStart, report)
  }, [])
  return start
}

export function HomeScreen(props: HomeScreenProps) {
  const { session, store, online, onOpen, onOpenPdf } = props
  const [section, setSection] = useState<Section>('home')
  const [topQuery, setTopQuery] = useState('')
  const { toast, toastView } = useToast()
  const { form, confirm, info } = useDialogs()
  const start = useAppStart()
  useWindowChrome('light')

  // React compares what store.list returns by identity, so it must give the same array until the
  // list changes; a fresh one at each call would render without end. Both methods are passed bare
  // and have to work without the store as receiver.
  const allDocs = useSyncExternalStore(store.subscribe, store.list)
  // Only this app's documents, for the lists. allDocs stays in use for count, which gives the
  // account page the numbers of all three kinds.
  const docs = useMemo(() => allDocs.filter(doc => fileKind(doc.id) === app), [allDocs])
  useEffect(() => {
    void store.refresh()
  }, [store])
  useEffect(() => {
    document.title = APP_NAMES[app]
  }, [])

  const create = useCallback(
    (template: StartTemplate) => {
      // A blank template gets an empty title, any other its translated one. The document is in the
      // store before onOpen runs; its content travels separately as the seed, made for the user's
      // id.
      const doc = store.create(template.blank ? '' : tr(template.title), app)
      onOpen(doc.id, template.seed(session.user.id))
    },
    [store, onOpen, session],
  )

  const flow: OpenFlow = { store, onOpen, onOpenPdf, notify: info }
  const cannotOpen = (error: unknown) => {
    report(error)
    toast('تعذّر فتح الملف. ربما نُقل أو حُذف.')
  }
  // Mark of the latest request that still waits for the app's part. Each call of startFor puts its
  // own object here, so an older call finds another object after its wait and gets null. Press new
  // and then open before the load ends, and only browse goes on.
  const waiting = useRef<object | null>(null)
  // Leaving the screen withdraws the request too, so a late load cannot open something over what
  // stands there by then.
  useEffect(() => () => void (waiting.current = null), [])
  /** Whoever presses before the app's part is there gets what he asked for last, once it is. Null for all before that. */
  const startFor = async (): Promise<AppStart | null> => {
    const own = {}
    waiting.current = own
    const start = await SCREENS[app].start()
    return waiting.current === own ? start : null
  }
  // A failure of the load and one of the browsing end in the same message. A request overtaken by
  // a later one ends silently, since start is null then.
  const browse = async (folder?: string) => {
    try {
      const start = await startFor()
      await start?.browse(flow, folder)
    } catch (error) {
      report(error)
      void info('تعذّر فتح الملف', readFault(error))
    }
  }
  // Whatever stands first among the app's tiles is what the key for a new document creates, so
  // their order matters.
  const createBlank = async () => {
    const start = await startFor()
    if (start) create(start.tiles[0])
  }
  useStartKeys({ onOpen: () => void browse(), onNew: () => void createBlank().catch(report) })

  // A ref, not state: the second click may come before React has rendered again and would still
  // see the old state value.
  const isOpening = useRef(false)
  /** A double click opens a file once. */
  const openRecentOnce = async (recent: RecentFile) => {
    if (isOpening.current) return
    isOpening.current = true
    // A file picked from the list is the later wish: a browse or a new document still waiting in
    // startFor is dropped.
    waiting.current = null
    await openRecent(recent)
      .catch(cannotOpen)
      .finally(() => {
        isOpening.current = false
      })
  }
  const openRecent = async (recent: RecentFile) => {
    // The list may be older than the file's last change.
    const present = await bridge?.files.info(recent.path)
    // Asks with the file's present time of change, and with the one from the list only when info
    // gave none. If no document is found for that, the file itself is read below.
    const id = store.linkedDoc(recent.path, present?.modified ?? recent.modified, app)
    if (id) {
      bridge?.files.touch(recent.path).catch(report)
      return onOpen(id)
    }
    const file = await bridge?.files.read(recent.path)
    if (!file) return toast('تعذّر فتح الملف. ربما نُقل أو حُذف.')
    // Word's list can hold PDF files; these go to the PDF view and do not reach the app's
    // openFile. The test ignores case, so Report.PDF counts as well.
    if (app === 'word' && /\.pdf$/i.test(file.name)) return onOpenPdf(file)
    const { openFile } = await SCREENS[app].start()
    await openFile(flow, file)
  }

  const rename = async (id: string, title: string) => {
    const answer = await form(
      FILE_WORDS[app].rename,
      [{ name: 'title', label: 'الاسم', value: title }],
      'حفظ',
    )
    if (answer && answer.title !== title) store.rename(id, answer.title)
  }
  const remove = async (id: string, title: string) => {
    const { path } = store.fileOf(id) ?? {}
    // A drive that is away answers late.
    const isLate = new Promise<true>(resolve => void setTimeout(resolve, 500, true))
    // Falsy when the document has no file, or when info finds none or fails. An answer later than
    // 500 ms loses the race to true, so the question then says that the file stays where it is.
    const isThere = path && (await Promise.race([bridge?.files.info(path).catch(report), isLate]))
    const left = isThere ? ` ${trWith('يبقى الملف «{0}» في مكانه.', isolate(nameOfPath(path)))}` : ''
    const message = trWith('سيُحذف "{0}" من كل الأجهزة على هذا الحساب.', isolate(title)) + left
    if (!(await confirm(FILE_WORDS[app].remove, message, { submit: 'حذف', danger: true }))) return
    store.remove(id)
    toast(left ? `${tr(FILE_WORDS[app].removed)}.${left}` : FILE_WORDS[app].removed)
  }

  // Handed to HomeFiles and OpenPage alike. Recent files go through openRecentOnce, so both have
  // the guard against a double click.
  const lists: FileListProps = {
    session,
    store,
    docs,
    topQuery,
    app,
    accountLabel: tr(session.local ? 'هذا الجهاز' : 'حسابك على Tessaline'),
    onOpenDoc: onOpen,
    onOpenFile: recent => void openRecentOnce(recent),
    onRename: rename,
    onRemove: remove,
  }
  const count = (kind: DocKind) => allDocs.filter(doc => fileKind(doc.id) === kind).length

  // The home and open sections get topQuery through lists and stay as they are; from the other
  // two, a change in the box leads back to the home section.
  const search = (text: string) => {
    setTopQuery(text)
    if (section === 'new' || section === 'account') setSection('home')
  }

  return (
    <div className="start">
      <TopBar session={session} online={online} query={topQuery} onQuery={search} />
      <SideBar {...props} section={section} setSection={setSection} />
      <main className="start-main" onKeyDown={throughFiles}>
        {section === 'home' && (
          <>
            <h1>{tr(new Date().getHours() < 12 ? 'صباح الخير' : 'مساء الخير')}</h1>
            <AccountNotice {...props} />
            <NewTiles
              app={app}
              start={start}
              onPick={create}
              onMore={() => setSection('new')}
              onBrowse={() => void browse()}
            />
            <HomeFiles {...lists} />
          </>
        )}
        {section === 'new' && (
          <>
            <h1>{tr('جديد')}</h1>
            {start && <start.Gallery onPick={create} />}
          </>
        )}
        {section === 'open' && <OpenPage {...lists} onBrowse={folder => void browse(folder)} />}
        {section === 'account' && (
          <AccountPage
            session={session}
            online={!!online}
            wordCount={count('word')}
            sheetCount={count('sheet')}
            pointCount={count('point')}
            onTakeAlong={props.onTakeAlong}
            onLogout={props.onLogout}
            onSwitchAccount={props.onSwitchAccount}
            toast={toast}
          />
        )}
      </main>
      {toastView}
    </div>
  )
}

interface TopBarProps {
  session: Session
  online: boolean | undefined
  query: string
  onQuery: (text: string) => void
}

/**
 * A session of this computer shows the drive and no connection. For an account, the cloud-off icon
 * needs online to be false: while it is undefined, the plain cloud stands beside the words for
 * connecting.
 */
function TopBar({ session, online, query, onQuery }: TopBarProps) {
  return (
    <header className="start-top patterned">
      <span className="start-brand" translate="no">
        <Logo size={28} />
        <b>{APP_NAMES[app]}</b>
      </span>
      <SearchBox
        label={FILE_WORDS[app].search}
        placeholder={FILE_WORDS[app].searchYour}
        value={query}
        onChange={onQuery}
      />
      <span className="start-state" role="status">
        {session.local ? (
          <>
            <Icon name="drive" size={18} />
            <span>{tr('محفوظ على هذا الجهاز')}</span>
          </>
        ) : (
          <>
            <Icon name={online === false ? 'cloud-off' : 'cloud'} size={18} />
            <span>{tr(online ? 'متصل' : online === false ? 'غير متصل' : 'جارٍ الاتصال…')}</span>
            <span className="start-user" title={session.user.email} translate="no">
              <bdi>{session.user.name}</bdi>
            </span>
          </>
        )}
      </span>
    </header>
  )
}

/**
 * The labels are keys for tr and stay Arabic here; NavItem translates them when it renders. The
 * account has no row because SideBar draws it below the space.
 */
const SECTIONS: readonly { id: Section; label: string; icon: IconName }[] = [
  { id: 'home', label: 'الصفحة الرئيسية', icon: 'home' },
  { id: 'new', label: 'جديد', icon: 'file-new' },
  { id: 'open', label: 'فتح', icon: 'folder-open' },
]

interface SideBarProps extends HomeScreenProps {
  section: Section
  setSection: (section: Section) => void
}

/**
 * The last item depends on the session: one of this computer offers signing in through
 * onSwitchAccount, an account offers signing out through onLogout.
 */
function SideBar({ session, section, setSection, onLogout, onSwitchAccount }: SideBarProps) {
  return (
    <nav className="start-nav" aria-label={tr('أقسام البداية')}>
      <AppSwitcher />
      {SECTIONS.map(({ id, label, icon }) => (
        <NavItem key={id} icon={icon} label={label} chosen={id === section} onClick={() => setSection(id)} />
      ))}
      <span className="bar-space" />
      <NavItem
        icon="user"
        label="الحساب"
        chosen={section === 'account'}
        onClick={() => setSection('account')}
      />
      <LanguageSwitch className="nav-language" />
      {session.local ? (
        <NavItem icon="sign-in" label="تسجيل الدخول" onClick={onSwitchAccount} />
      ) : (
        <NavItem icon="sign-out" label="خروج" onClick={onLogout} />
      )}
    </nav>
  )
}

interface NavItemProps {
  icon: IconName
  label: string
  chosen?: boolean
  onClick: () => void
  children?: ReactNode
}

function NavItem({ icon, label, chosen, onClick }: NavItemProps) {
  return (
    <button
      type="button"
      className="nav-item"
      title={tr(label)}
      aria-current={chosen ? 'page' : undefined}
      onClick={onClick}
    >
      <Icon name={icon} />
      <span>{tr(label)}</span>
    </button>
  )
}
