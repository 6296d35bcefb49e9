// Lines of a menu that are names of functions, names or cells: never translated, and written left to right.

import { LongList } from '../../../ui'

interface NameListProps {
  names: readonly string[]
  close: () => void
  onPick: (name: string, index: number) => void
}

const ROW_HEIGHT = 32

export function NameList({ names, close, onPick }: NameListProps) {
  return (
    <div className="name-list" translate="no">
      <LongList items={names} rowHeight={ROW_HEIGHT}>
        {(name, index) => (
          <button
            key={index}
            type="button"
            className="menu-item"
            onClick={() => {
              close()
              onPick(name, index)
            }}
          >
            <bdi dir="ltr">{name}</bdi>
          </button>
        )}
      </LongList>
    </div>
  )
}
