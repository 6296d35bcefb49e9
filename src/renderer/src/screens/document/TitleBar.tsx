// The title bar of an editing screen: the way back, saving, the document's name and place, searching and the account.

import { type MouseEvent, type ReactNode, useState, useSyncExternalStore } from 'react'
import type { Session } from '../../../../bridge'
import { tr } from '../../i18n'
import { currentApp, FILE_WORDS } from '../../lib/apps'
import type { LinkedFile } from '../../lib/fileLinks'
import type { SensitivityValue } from '../../lib/sensitivity'
import { Icon, LanguageSwitch, Logo, Popover, SensitivityBadge, stop, UserAvatar } from '../../ui'
import { AutoSaveSwitch } from './AutoSaveSwitch'
import { FileFlyout, type FileFlyoutProps } from './FileFlyout'
import type { OpenedDocument } from './openDocument'
import { SaveStateLabel } from './saveState'
import type { DocumentName } from './useDocumentName'
import type { DocumentWords } from './words'

interface TitleBarProps {
  session: Session
  /**
   * Within the component this name hides the page's global `document`.
   */
  document: OpenedDocument
  online: boolean | undefined
  name: DocumentName
  words: DocumentWords
  linked: LinkedFile | null
  /**
   * The title and the linked file are filled in by the bar itself. Without this object there is no
   * flyout beside the name.
   */
  file?: Omit<FileFlyoutProps, 'title' | 'linked'>
  /** Parts that this app's bar does not have. */
  without?: readonly ('autoSave' | 'account')[]
  sensitivity?: SensitivityValue
  /** The app's quick tools. */
  children?: ReactNode
  /**
   * Shared by the back button and the files entry of the account menu.
   */
  onLeave: () => void
  /** Enter in the name box: the keyboard goes back into the document. */
  onNamed: () => void
  /**
   * Called on Enter with trimmed text that is not empty. Without it the bar has no search box.
   */
  onSearch?: (text: string) => void
}

export function TitleBar(props: TitleBarProps) {
  const { session, document, online, name, file, sensitivity, children, onLeave, onNamed, onSearch } = props
  const { words, linked, without = [] } = props
  // Both functions are handed over detached from their document, so they must work without `this`.
  // getState must also return the same object until something changes, or React would take each
  // reading for a change and render without end.
  const state = useSyncExternalStore(document.subscribe, document.getState)
  return (
    <header className="title-bar patterned">
      <button
        type="button"
        className="icon-btn"
        aria-label={tr(words.back)}
        title={tr(words.back)}
        onMouseDown={stop}
        onClick={onLeave}
      >
        <Icon name="back" />
      </button>
      <Logo size={26} />
      {!without.includes('autoSave') && (
        <AutoSaveSwitch on={state.autoSave} onChange={on => document.setAutoSave(on)} />
      )}
      {children}
      <span className="bar-space" />
      <input
        id="doc-title-input"
        className="document-name"
        dir="auto"
        aria-label={tr(words.name)}
        title={name.title}
        value={name.title}
        onChange={event => name.type(event.target.value)}
        onMouseDown={selectAtFirst}
        onBlur={name.keep}
        onKeyDown={event => {
          // An Enter that confirms the composition of an input method belongs to that method and
          // must not end the naming. Nothing is kept here either: once onNamed moves the focus,
          // the blur calls name.keep.
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
          event.preventDefault() // the document has the focus by now, and would take the key for a line break
          onNamed()
        }}
      />
      {file && <FileFlyout title={name.title} linked={linked} {...file} />}
      <SensitivityBadge value={sensitivity} />
      <SaveStateLabel {...{ state, online, words }} isLocal={session.local} file={linked ?? null} />
      <span className="bar-space" />
      {onSearch && <SearchBox label={words.search} onSearch={onSearch} />}
      {!without.includes('account') && <AccountMenu session={session} onLeave={onLeave} />}
    </header>
  )
}

/** The first click selects the whole name, to be typed over; the next one places the caret. */
function selectAtFirst(event: MouseEvent<HTMLInputElement>): void {
  // Out here `document` is the page again, so the check below asks whether the box already has the
  // focus.
  const field = event.currentTarget
  // Other buttons keep their usual behaviour, and so does a press in the focused box, where the
  // browser places the caret.
  if (event.button !== 0 || field === document.activeElement) return
  // Otherwise the browser would go on to place the caret where the pointer is, and the selection
  // would be lost. This also prevents the focus that a press brings, which is why focus is called
  // by hand.
  event.preventDefault()
  field.focus()
  field.select()
}

function SearchBox({
  label = 'بحث في المستند',
  onSearch,
}: {
  /**
   * The default stands in when the app's words have no label for searching.
   */
  label?: string
  onSearch: (text: string) => void
}) {
  // The query is held here and not in the bar, so typing it redraws this box alone, and the
  // document hears nothing before Enter.
  const [text, setText] = useState('')
  return (
    <div className="search-box bar-search">
      <Icon name="search" size={16} />
      <input
        dir="auto"
        value={text}
        placeholder={tr('بحث')}
        aria-label={tr(label)}
        onChange={event => setText(event.target.value)}
        onKeyDown={event => {
          // ' total ' is searched as 'total', and spaces alone start no search. Enter during a
          // composition only confirms the composed text.
          if (event.key === 'Enter' && !event.nativeEvent.isComposing && text.trim()) onSearch(text.trim())
        }}
      />
    </div>
  )
}

/**
 * A local session shows a fixed line where others show the e-mail address, which is kept left to
 * right and out of translation.
 */
function AccountMenu({ session, onLeave }: { session: Session; onLeave: () => void }) {
  const { user, local } = session
  return (
    <Popover icon={<UserAvatar user={user} />} label="الحساب">
      {close => (
        <div className="account-card" data-macro-control>
          <p>
            <b dir="auto">{user.name}</b>
            {local ? (
              <small>{tr('حساب محلي على هذا الجهاز')}</small>
            ) : (
              <small dir="ltr" translate="no">
                {user.email}
              </small>
            )}
          </p>
          <button
            type="button"
            className="menu-item"
            onClick={() => {
              // The menu closes first, while it is sure to be on the screen still; leaving may
              // take the whole bar away.
              close()
              onLeave()
            }}
          >
            <Icon name="files" size={18} />
            {tr(FILE_WORDS[currentApp].my)}
          </button>
          <LanguageSwitch />
        </div>
      )}
    </Popover>
  )
}
