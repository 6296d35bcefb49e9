// A photo album: new slides from several pictures.

import { useState } from 'react'
import { nameInOrder, tr, trWith } from '../../../i18n'
import { CheckBox, FieldRow, Modal } from '../../../ui'
import type { DialogEntry } from '../../commands'
import { type AlbumOptions, type AlbumPicture, albumSlides } from '../../insert'
import { groundOf } from '../../model'
import { newSettingFor } from '../../structure'
import { insertSlides } from '../insert'
import './media.css'

/**
 * Shows the chosen pictures with the album's options, and on submit turns them into slides. The
 * pictures come in as the dialog's data, already read and measured, while the options live in
 * local state until then. Submitting closes the dialog, works out the areas of a blank slide, lets
 * `albumSlides` lay the pictures out in them and hands the result to `insertSlides`. Closing in
 * any other way leaves the deck as it was.
 */
export const ALBUM_DIALOG: DialogEntry<readonly AlbumPicture[]> = {
  family: 'insert',
  Dialog: function PhotoAlbumDialog({ controller, data: pictures, onClose }) {
    // The title stays here while the title slide is unticked, so ticking it again brings back what
    // was typed.
    const [options, setOptions] = useState<AlbumOptions>({
      perSlide: 1,
      captions: true,
      titleSlide: true,
      title: tr('ألبوم صور'),
    })
    // The patch is laid over the options of this render, so two calls within one event would keep
    // only the second patch.
    const change = (patch: Partial<AlbumOptions>) => setOptions({ ...options, ...patch })
    const makeAlbum = () => {
      onClose()
      // Read on submit and not when the dialog opened, so the slide and the theme are those of
      // that moment.
      const { deck, dir, slide } = controller
      // The current slide's `fileLayout` is passed along; with no slide it is undefined.
      const setting = newSettingFor(deck, { layout: 'blank' }, slide?.fileLayout)
      // `newSettingFor` may answer nothing, and an empty setting then stands in for it.
      const { areas } = groundOf(setting ?? {}, deck.drawnTheme, deck.backings, deck.master()?.els)
      insertSlides(controller, albumSlides(pictures, options, deck.stageW, dir, areas))
    }

    return (
      <Modal wide title="ألبوم صور" submit="إنشاء" onSubmit={makeAlbum} onClose={onClose}>
        <p className="hint">
          {trWith('{0} صورة. كل صورة تأخذ مكانها في شريحة جديدة بعد الشريحة الحالية.', pictures.length)}
        </p>
        <div className="album-pictures">
          {pictures.map(({ name, src }) => (
            <figure key={name}>
              <img src={src} alt="" loading="lazy" />
              <figcaption dir="auto">{nameInOrder(name)}</figcaption>
            </figure>
          ))}
        </div>
        <div className="album-options">
          <FieldRow label="صور في كل شريحة">
            <select
              value={options.perSlide}
              onChange={event => change({ perSlide: Number(event.target.value) as AlbumOptions['perSlide'] })}
            >
              {[1, 2, 4].map(count => (
                <option key={count}>{count}</option>
              ))}
            </select>
          </FieldRow>
          <CheckBox
            label="تسمية تحت كل صورة"
            value={options.captions}
            onChange={captions => change({ captions })}
          />
          <CheckBox
            label="شريحة عنوان في البداية"
            value={options.titleSlide}
            onChange={titleSlide => change({ titleSlide })}
          />
          {options.titleSlide && (
            <div className="dialog-details">
              <input
                dir="auto"
                aria-label={tr('عنوان الألبوم')}
                value={options.title}
                onChange={event => change({ title: event.target.value })}
              />
            </div>
          )}
        </div>
      </Modal>
    )
  },
}
