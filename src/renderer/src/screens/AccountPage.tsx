// The Account section: who is signed in, how the program looks, and the product with its updates.

import { type ChangeEvent, type ReactNode, useRef, useState } from 'react'
import { bridge, type Session } from '../../../bridge'
import { APP_KINDS } from '../../../common/apps'
import { tr, trWith } from '../i18n'
import { BACKGROUNDS, setBackground, setTheme, THEMES, useAppearance } from '../lib/appearance'
import { APP_NAMES, currentApp, openApp } from '../lib/apps'
import { removePicture, savePicture, usePicture } from '../lib/userPicture'
import { Icon, type IconName, LanguageSwitch, Logo, UserAvatar } from '../ui'
import { UpdateOptions, updateMessage, useUpdateInfo } from './start/updates'
import { WHATS_NEW } from './start/whatsNew'

const SUITE = 'Tessaline'
/** A setting of the build. */
const MAKER: string = import.meta.env.VITE_MAKER ?? ''
/**
 * Narrows what the file dialog offers. It is a hint to the browser, and another kind of file may
 * still arrive, which is one reason the change handler catches errors.
 */
const PICTURE_TYPES = 'image/png,image/jpeg,image/webp,image/bmp'

/**
 * The page holds no account data itself: the counts and the session come from the caller, and the
 * callbacks hand each account action back to it.
 */
interface AccountPageProps {
  session: Session
  online: boolean
  wordCount: number // in the whole account
  sheetCount: number
  pointCount: number
  onTakeAlong: () => void
  onLogout: () => void
  onSwitchAccount: () => void
  toast: (text: string) => void
}

/**
 * The whole props go to the two sections about the account. The look settings and the product
 * column take none, as they read their own hooks and modules.
 */
export function AccountPage(props: AccountPageProps) {
  return (
    <div className="account">
      <h1>{tr('الحساب')}</h1>
      <div className="account-column">
        <UserInformation {...props} />
        <LookSettings />
        <Services {...props} />
      </div>
      <Product />
    </div>
  )
}

/**
 * A local session shows a note instead of an email and offers signing in, which runs the same
 * callback as switching accounts. Signing out is offered for a server account alone.
 */
function UserInformation({ session, onLogout, onSwitchAccount, toast }: AccountPageProps) {
  const { user, local } = session
  const picture = usePicture(user.id)
  // The file input is hidden; the link clicks it through this ref to open the dialog.
  const chooser = useRef<HTMLInputElement>(null)

  const change = async (event: ChangeEvent<HTMLInputElement>) => {
    // Held in a variable because it is needed again after the await, to be reset.
    const input = event.target
    const file = input.files?.[0]
    // A dialog closed without a choice gives no file, and then there is nothing to save or reset.
    if (!file) return
    try {
      await savePicture(user.id, file)
      toast('تم تغيير الصورة')
    } catch (error) {
      console.error('[picture]', error)
      toast('تعذّر فتح هذه الصورة')
    }
    // Browsers fire no change event when the same file is picked twice in a row. The reset runs
    // after success and failure alike, so a picture that failed can be tried again at once.
    input.value = '' // the same file can be chosen again
  }

  return (
    <section>
      <h2>{tr('معلومات المستخدم')}</h2>
      <div className="account-user">
        <UserAvatar user={user} large />
        <span className="two-lines">
          <b dir="auto">{user.name}</b>
          {local ? <small>{tr('حساب محلي على هذا الجهاز')}</small> : <small dir="ltr">{user.email}</small>}
        </span>
      </div>
      <div className="account-links">
        <input
          ref={chooser}
          type="file"
          accept={PICTURE_TYPES}
          hidden
          aria-label={tr('تغيير الصورة')}
          onChange={change}
        />
        <Link label="تغيير الصورة" onClick={() => chooser.current?.click()} />
        {picture && <Link label="إزالة الصورة" onClick={() => removePicture(user.id)} />}
        {local ? (
          <Link label="تسجيل الدخول" onClick={onSwitchAccount} />
        ) : (
          <>
            <Link label="خروج" onClick={onLogout} />
            <Link label="تبديل الحساب" onClick={onSwitchAccount} />
          </>
        )}
      </div>
    </section>
  )
}

/**
 * Translates the label itself, so callers pass the Arabic source text and not the result of tr.
 */
const Link = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <button type="button" className="link-btn" onClick={onClick}>
    {tr(label)}
  </button>
)

/**
 * Keeps no state of its own. The selects are controlled by useAppearance, so a choice shows once
 * that hook returns the new value.
 */
function LookSettings() {
  const { theme, background } = useAppearance()
  return (
    <>
      <section>
        <h2>{tr('لغة البرنامج')}</h2>
        <LanguageSwitch />
      </section>
      <Choice label="خلفية البرنامج" options={BACKGROUNDS} value={background} onChange={setBackground} />
      <Choice label="سمة البرنامج" options={THEMES} value={theme} onChange={setTheme} />
    </>
  )
}

/**
 * T ties the ids of the options, the current value and the handler together, so the compiler can
 * refuse a setter meant for another set of ids.
 */
interface ChoiceProps<T extends string> {
  label: string
  options: readonly { id: T; label: string }[]
  value: T
  onChange: (id: T) => void
}

/**
 * A select reports a plain string. The cast to T holds because each option rendered here takes its
 * value from the id of an entry in options.
 */
function Choice<T extends string>({ label, options, value, onChange }: ChoiceProps<T>) {
  return (
    <section>
      <label>
        <h2>{tr(label)}</h2>
        <select value={value} onChange={event => onChange(event.target.value as T)}>
          {options.map(option => (
            <option key={option.id} value={option.id}>
              {tr(option.label)}
            </option>
          ))}
        </select>
      </label>
    </section>
  )
}

/**
 * Local is tested before online, so a local session shows the drive icon even with a connection. A
 * server account shows the cloud, or the crossed-out one when offline, and the link that copies
 * this computer's documents needs both a server account and a connection.
 */
function Services({ session, online, wordCount, sheetCount, pointCount, onTakeAlong }: AccountPageProps) {
  const { local, user } = session
  return (
    <section>
      <h2>{tr('الخدمات المتصلة')}</h2>
      <div className="account-service">
        <Icon name={local ? 'drive' : online ? 'cloud' : 'cloud-off'} size={24} />
        <span className="two-lines">
          <b>{tr(local ? 'هذا الجهاز' : online ? 'سحابة Tessaline: متصل' : 'سحابة Tessaline: غير متصل')}</b>
          {local ? (
            <small>{tr('ملفاتك محفوظة هنا فقط. سجّل الدخول لتصلك على كل أجهزتك.')}</small>
          ) : (
            <small dir="ltr">{user.email}</small>
          )}
          <small>{trWith('مستندات: {0} · مصنفات: {1} · عروض: {2}', wordCount, sheetCount, pointCount)}</small>
          {!local && online && <Link label="نسخ مستندات هذا الجهاز إلى حسابك" onClick={onTakeAlong} />}
        </span>
      </div>
    </section>
  )
}

function Product() {
  const info = useUpdateInfo()
  // The two panels open independently of each other, and both start closed.
  const [aboutOpen, setAboutOpen] = useState(false)
  const [newsOpen, setNewsOpen] = useState(false)
  // Sits on a div around the card, because Card takes no ref.
  const news = useRef<HTMLDivElement>(null)
  // Empty where there is no bridge, as in a plain browser page; the version line then shows no
  // number.
  const version = bridge?.version ?? ''
  const name = APP_NAMES[currentApp]

  // Opens the news without toggling, so asking for it from the update options while it is already
  // open does not close it. The card's own tile does toggle.
  const showNews = () => {
    setNewsOpen(true)
    // The list is not in the page yet when the state is set. Waiting for the next frame lets the
    // card reach its full height before scrolling, and "nearest" moves the page no further than
    // needed.
    requestAnimationFrame(() => news.current?.scrollIntoView({ behavior: 'smooth', block: 'nearest' }))
  }

  return (
    <div className="account-column">
      <section>
        <h2>{tr('معلومات المنتج')}</h2>
        <p className="product-name" translate="no">
          {SUITE}
        </p>
        {MAKER && <p translate="no">{MAKER}</p>}
        <p className="hint">{tr('مجاني بالكامل · كل الميزات مفتوحة · بلا اشتراك')}</p>
        <p className="product-contains">{tr('يتضمن هذا المنتج')}</p>
        <div className="product-apps" translate="no">
          {APP_KINDS.map(kind => (
            <button
              key={kind}
              type="button"
              title={APP_NAMES[kind]}
              aria-label={APP_NAMES[kind]}
              onClick={() => kind !== currentApp && openApp(kind)}
            >
              <Logo app={kind} size={30} />
            </button>
          ))}
        </div>
      </section>

      <Card tile={<UpdateOptions info={info} onShowNews={showNews} />} title={tr('تحديثات Tessaline')}>
        <p role="status">{updateMessage(info)}</p>
        {info?.status === 'downloading' && (
          <progress aria-label={tr('تقدم التنزيل')} max={100} value={info.percent} />
        )}
        {info?.status === 'ready' && (
          <button type="button" className="btn primary" onClick={() => void bridge?.update.install()}>
            {tr('إعادة التشغيل الآن')}
          </button>
        )}
      </Card>

      <Card
        tile={
          <CardTile
            icon="info"
            label={trWith('حول {0}', name)}
            open={aboutOpen}
            onClick={() => setAboutOpen(!aboutOpen)}
          />
        }
        title={trWith('حول {0}', name)}
      >
        <p>{trWith('الإصدار {0}', version)}</p>
        {aboutOpen && (
          <pre className="about-details" translate="no">
            {[`${SUITE} ${version}`, name, systemName()].join('\n')}
            {MAKER && `\n© ${new Date().getFullYear()} ${MAKER}`}
          </pre>
        )}
      </Card>

      <div ref={news}>
        <Card
          tile={
            <CardTile
              icon="gift"
              label={tr('ما الجديد')}
              open={newsOpen}
              onClick={() => setNewsOpen(!newsOpen)}
            />
          }
          title={tr('ما الجديد')}
        >
          <p>{tr('اطّلع على ما أضيف في آخر النسخ.')}</p>
          {newsOpen &&
            WHATS_NEW.map(entry => (
              <div key={entry.version} className="news">
                <h4 dir="ltr">{entry.version}</h4>
                <ul>
                  {entry.items.map(item => (
                    <li key={item}>{tr(item)}</li>
                  ))}
                </ul>
              </div>
            ))}
        </Card>
      </div>
    </div>
  )
}

/** "Windows" where the program is at home. */
function systemName(): string {
  // The cast adds userAgentData, which not every browser has, hence the optional fields.
  const { userAgentData } = navigator as Navigator & { userAgentData?: { platform?: string } }
  // The || also replaces an empty platform name, which ?? would let through.
  return userAgentData?.platform || 'Windows'
}

/**
 * The tile is a ready node, since the update card puts a menu there and the others a CardTile.
 * Unlike Link, the title arrives already translated.
 */
function Card({ tile, title, children }: { tile: ReactNode; title: string; children: ReactNode }) {
  return (
    <section className="card">
      {tile}
      <div className="card-words">
        <h3>{title}</h3>
        {children}
      </div>
    </section>
  )
}

/**
 * The label is finished text, put through tr or trWith by the caller.
 */
interface CardTileProps {
  icon: IconName
  label: string
  open: boolean
  onClick: () => void
}

/**
 * Holds no state: open only tells assistive technology whether the panel is showing. The caller
 * keeps the flag and renders the panel, so both have to come from the same variable.
 */
function CardTile({ icon, label, open, onClick }: CardTileProps) {
  return (
    <button type="button" className="card-tile" aria-expanded={open} onClick={onClick}>
      <Icon name={icon} size={24} />
      <span>{label}</span>
    </button>
  )
}
