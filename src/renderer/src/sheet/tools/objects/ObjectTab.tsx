// The tab of the selected floating object.

import { Fragment } from 'react'
import { Btn, Group, Icon } from '../../../ui'
import { type RibbonTab, useCommands, useWatch } from '../../commands'
import type { SheetObject } from '../../model/records'
import { ChartGroups } from './ChartGroups'
import { RibbonField } from './RibbonField'
import { selectedId, selectedObject } from './selection'

/**
 * Shows the groups that fit the kind of the selected object: chart groups, editing or putting into
 * a cell for some kinds, order and size for each. Everything is read from the current selection,
 * which also decides whether the tab appears and what it is called. The buttons and fields change
 * nothing themselves but call the `ins` commands. A map counts as a chart throughout.
 */
const isChart = (object: SheetObject | null) => object?.kind === 'chart' || object?.kind === 'map'

function ObjectGroups() {
  const { ins } = useCommands()
  // The id is read together with the record, and the size fields hand it back with their text. A
  // field left by pressing another object thus still resizes its own. As the key of the fragment,
  // the id also gives each object fresh fields.
  const { id, object } = useWatch(ctl => ({ id: selectedId(ctl), object: selectedObject(ctl) }))
  if (!object) return null
  // A size field sends the other side along unchanged: with `w` 480, typing 300 as the height asks
  // for 480 by 300.
  const { kind, chart, w, h } = object
  return (
    <Fragment key={id}>
      {isChart(object) && chart && <ChartGroups id={id} chart={chart} />}
      {kind === 'drawing' && (
        <Group title="تحرير" en="Edit">
          <Btn
            icon={<Icon name="pencil" />}
            label="تحرير"
            en="Edit"
            large
            onClick={() => ins.editObject(id)}
          />
        </Group>
      )}
      {(kind === 'picture' || kind === 'drawing') && (
        <Group title="الصورة">
          <Btn
            icon={<Icon name="image" />}
            label="ضع في الخلية"
            large
            onClick={() => ins.pictureIntoCell()}
          />
        </Group>
      )}
      <Group title="ترتيب">
        <Btn
          icon={<Icon name="bring-front" />}
          label="إحضار إلى الأمام"
          large
          onClick={() => ins.order(true)}
        />
        <Btn
          icon={<Icon name="send-back" />}
          label="إرسال إلى الخلف"
          large
          onClick={() => ins.order(false)}
        />
        <Btn icon={<Icon name="trash" />} label="حذف" large onClick={() => ins.deleteObject()} />
      </Group>
      <Group title="الحجم">
        <div className="object-fields">
          <RibbonField
            label="الارتفاع"
            type="number"
            value={h}
            onCommit={text => ins.resizeObject(w, Number(text), id)}
          />
          <RibbonField
            label="العرض"
            en="Width"
            type="number"
            value={w}
            onCommit={text => ins.resizeObject(Number(text), h, id)}
          />
        </div>
      </Group>
    </Fragment>
  )
}

export const OBJECT_TAB: RibbonTab = {
  label: 'تنسيق الكائن',
  groups: [ObjectGroups],
  when: ctl => !!selectedObject(ctl),
  // Asked without regard to `when`, so it must bear an empty selection: `isChart` takes null and
  // answers false.
  text: ctl => (isChart(selectedObject(ctl)) ? 'تصميم المخطط' : 'تنسيق الشكل'),
}
