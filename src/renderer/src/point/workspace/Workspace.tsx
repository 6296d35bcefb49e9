// The editor under its title bar: ribbon, the view with a side pane, status bar, and what stands over them.

import { type ReactNode, useSyncExternalStore } from 'react'
import { type Controller, Parts, type PointProps } from '../commands'
import { SlideScope } from '../stage/render'
import { PointRibbon } from './PointRibbon'
import { useFontsInUse } from './useFontsInUse'
import { useWindowKeys } from './useWindowKeys'
import './workspace.css'

interface WorkspaceProps {
  controller: Controller
  titleBar: () => ReactNode
}

export function Workspace({ controller, titleBar }: WorkspaceProps) {
  // The controller is handed down as one object whose contents change, so its version serves as
  // the snapshot. A new version renders this component again, and cmd, deck and state are read
  // afresh below.
  useSyncExternalStore(controller.subscribe, controller.getVersion)
  useWindowKeys(controller)
  useFontsInUse(controller)
  const { cmd, deck, state, lists } = controller
  const view = lists.views.find(({ id }) => id === state.view)
  // Only own keys count: a panel named like something that objects inherit, such as toString,
  // would otherwise yield a function for React to draw. With no panel, or one that is not listed,
  // Pane is falsy and nothing stands beside the view.
  const Pane = state.panel && Object.hasOwn(lists.panes, state.panel) && lists.panes[state.panel]

  return (
    <SlideScope
      slides={controller.slides}
      dir={controller.dir}
      master={deck.master()?.els}
      backings={deck.backings}
      hideInk={state.inkHidden}
      stageW={deck.stageW}
    >
      <div className="point">
        {titleBar()}
        <PointRibbon controller={controller} cmd={cmd} />
        <div
          className="point-body"
          dir={state.viewDir}
          data-color-mode={state.colorMode}
          data-moving-split={state.movingSplit || undefined}
        >
          <Parts controller={controller} parts={view?.parts ?? []} />
          {Pane && <Pane controller={controller} cmd={cmd} onClose={() => controller.set({ panel: null })} />}
        </div>
        <footer className="status-bar">
          <Parts controller={controller} parts={lists.statusItems} />
        </footer>
        <Parts controller={controller} parts={lists.overlays} />
        <OpenDialogs controller={controller} cmd={cmd} />
      </div>
    </SlideScope>
  )
}

/** The one opened last stands on top. */
function OpenDialogs({ controller, cmd }: PointProps) {
  // Object.values makes a new array, so sorting it leaves the state as it is. The smallest key
  // comes first in the page and the largest last, which lets later dialogs cover earlier ones.
  return Object.values(controller.state.dialogs)
    .sort((a, b) => a.key - b.key)
    .map(({ key, data, entry: { family, Dialog } }) => (
      <Dialog
        key={key}
        controller={controller}
        cmd={cmd}
        data={data}
        onClose={() => controller.closeDialog(family)}
      />
    ))
}
