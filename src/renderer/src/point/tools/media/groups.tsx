// The Insert tab's groups for pictures, the camera, illustrations and media.

import { Btn, Group, Icon, Popover } from '../../../ui'
import type { PointProps } from '../../commands'
import { ChoiceDrop, closing, MenuDrop, MenuItem, ShapePicker } from '../pickers'

/**
 * Draws the Insert tab's groups for pictures, the camera, illustrations and media. The groups keep
 * no state and check nothing: each button or menu item calls a command from `cmd`, and the
 * commands do the asking, the size checks and the messages. The source lists feed the two media
 * menus, and their `from` and `value` strings are the very arguments that `cmd.video` and
 * `cmd.audio` take.
 */
const VIDEO_SOURCES = [
  { from: 'file', label: 'هذا الجهاز...', icon: 'video' },
  { from: 'online', label: 'فيديو عبر الإنترنت...', icon: 'import' },
] as const

/**
 * `ChoiceDrop` hands the picked `value` straight to `cmd.audio`, so a new entry here needs a
 * matching case there.
 */
const SOUND_SOURCES = [
  { value: 'file', label: 'صوت على الكمبيوتر...' },
  { value: 'record', label: 'تسجيل صوت...' },
] as const

/**
 * The large button takes a single file, svg included; the album takes several at once but no svg.
 */
export function PicturesGroup({ cmd }: PointProps) {
  return (
    <Group title="الصور">
      <Btn large icon={<Icon name="image" />} label="صور" onClick={cmd.insertPicture} />
      <div className="rb-col">
        <Btn showLabel icon={<Icon name="screenshot" />} label="لقطة شاشة" onClick={cmd.screenshot} />
        <Btn showLabel icon={<Icon name="file-image" />} label="ألبوم صور" onClick={cmd.photoAlbum} />
      </div>
    </Group>
  )
}

export function CameraGroup({ cmd }: PointProps) {
  return (
    <Group title="الكاميرا">
      <Btn large icon={<Icon name="camera" />} label="Cameo" onClick={cmd.cameo} />
    </Group>
  )
}

/**
 * The string given to `cmd.drawing` decides what follows: `model` asks for a file first, while the
 * others open the drawing dialog at once. Picking a shape goes through `closing`, which is given
 * the popover's `close` as well.
 */
export function IllustrationsGroup({ cmd }: PointProps) {
  return (
    <Group title="رسومات توضيحية">
      <Popover large icon={<Icon name="shapes" />} label="أشكال">
        {close => <ShapePicker onPick={closing(close, cmd.insertShape)} />}
      </Popover>
      <Btn large icon={<Icon name="icons" />} label="أيقونات" onClick={() => cmd.drawing('icon')} />
      <div className="rb-col">
        <Btn
          showLabel
          icon={<Icon name="cube" />}
          label="نماذج ثلاثية الأبعاد"
          onClick={() => cmd.drawing('model')}
        />
        <Btn
          showLabel
          icon={<Icon name="smartart" />}
          label="SmartArt"
          onClick={() => cmd.drawing('smartart')}
        />
        <Btn showLabel icon={<Icon name="chart" />} label="مخطط" onClick={() => cmd.drawing('chart')} />
      </div>
    </Group>
  )
}

/**
 * `from` is split off each video source so that only the label and icon are spread onto the menu
 * item.
 */
export function MediaGroup({ cmd }: PointProps) {
  return (
    <Group title="وسائط">
      <MenuDrop large icon={<Icon name="video" />} label="فيديو">
        {close =>
          VIDEO_SOURCES.map(({ from, ...item }) => (
            <MenuItem key={from} {...item} close={close} onClick={() => cmd.video(from)} />
          ))
        }
      </MenuDrop>
      <ChoiceDrop
        large
        icon={<Icon name="sound" />}
        label="مقطع صوتي"
        options={SOUND_SOURCES}
        onPick={cmd.audio}
      />
      <Btn large icon={<Icon name="slideshow" />} label="تسجيل الشاشة" onClick={cmd.screenRecording} />
    </Group>
  )
}
