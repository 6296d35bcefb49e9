// The Review tab's group that chooses which revisions and comments are shown, and how.

import { tr } from '../../../i18n'
import { Btn, CheckBox, CommandMenu, Group, Icon, Popover, RadioGroup, Split } from '../../../ui'
import { type EditorContext, useFollow } from '../../actions'
import { ActionMenu } from '../../actions/ActionMenu'
import { collectRevisions } from '../../review'
import { BALLOONS, DISPLAYS, FILTERS, SWITCHES } from './markupChoices'
import { authorName } from './revisionWords'

/**
 * Draws the controls that choose which revisions and comments show, and where the reviewing pane
 * lies. No choice is held here: each control reads its state from review and writes a patch of it
 * with setReview, so the marks in the menus follow the stored options. ShownMarkup fills the
 * popover with the finer switches, the balloons and the authors.
 */
const PANE_PLACES = [
  { label: 'جزء المراجعة عموديًا', paneHorizontal: false },
  { label: 'جزء المراجعة أفقيًا', paneHorizontal: true },
]

export function MarkupGroup(context: EditorContext) {
  const { review, setReview, panel, showPanel, openPanel, openDialog } = context.actions
  // The eye menu takes its label from the checked row, so DISPLAYS must have a row for each value
  // that display can take; without a match, reading the label would throw.
  const displays = DISPLAYS.map(({ value, label }) => ({
    label,
    checked: value === review.display,
    run: () => setReview({ display: value }),
  }))
  const places = PANE_PLACES.map(({ label, paneHorizontal }) => ({
    label,
    checked: paneHorizontal === review.paneHorizontal,
    // Choosing a place also opens the pane, so the choice shows its effect at once.
    run: () => {
      setReview({ paneHorizontal })
      openPanel('reviewing')
    },
  }))
  return (
    <Group title="العلامات" onMore={() => openDialog('trackOptions')}>
      <ActionMenu
        large
        icon="filter"
        label="تصفية العلامات"
        rows={() => FILTERS.map(({ label, patch }) => ({ label, run: () => setReview(patch) }))}
      />
      <div className="rb-col">
        <ActionMenu icon="eye" label={displays.find(({ checked }) => checked)!.label} rows={() => displays} />
        <Popover showLabel icon={<Icon name="markup" />} label="إظهار العلامات">
          {() => <ShownMarkup {...context} />}
        </Popover>
        <Split
          label="جزء المراجعة"
          button={
            <Btn
              showLabel
              icon={<Icon name="reviewing-pane" />}
              label="جزء المراجعة"
              isOpen={panel === 'reviewing'}
              onClick={() => showPanel('reviewing')}
            />
          }
        >
          {close => <CommandMenu rows={places} close={close} />}
        </Split>
      </div>
    </Group>
  )
}

function ShownMarkup({ editor, actions: { review, setReview } }: EditorContext) {
  // Names come from the revisions now in the document, each once, in order of first appearance.
  // Someone whose revisions are all resolved has no box here, though the name may remain in
  // hiddenAuthors.
  const authors = useFollow(editor, ({ state }) => [
    ...new Set(collectRevisions(state.doc).map(({ author }) => author)),
  ])
  // The box for all reviewers is ticked only while this list is empty. Unticking it hides each
  // author listed now; ticking it empties the list, along with names that have no box.
  const { hiddenAuthors } = review
  // Builds a new array each time: with A hidden, toggling B gives A and B, and toggling A then
  // leaves B.
  const toggle = (author: string) =>
    setReview({
      hiddenAuthors: hiddenAuthors.includes(author)
        ? hiddenAuthors.filter(other => other !== author)
        : [...hiddenAuthors, author],
    })
  return (
    <div className="shown-markup">
      {SWITCHES.map(({ option, label }) => (
        <CheckBox
          key={option}
          label={label}
          value={review[option]}
          onChange={on => setReview({ [option]: on })}
        />
      ))}
      <h3>{tr('البالونات')}</h3>
      <RadioGroup
        label="البالونات"
        options={BALLOONS}
        value={review.balloons}
        onChange={balloons => setReview({ balloons })}
      />
      <h3>{tr('أشخاص محددون')}</h3>
      <CheckBox
        label="كل المراجعين"
        value={!hiddenAuthors.length}
        onChange={all => setReview({ hiddenAuthors: all ? [] : authors })}
      />
      {authors.map(author => (
        <label key={author} className="check" translate="no">
          <input type="checkbox" checked={!hiddenAuthors.includes(author)} onChange={() => toggle(author)} />
          <bdi>{authorName(author)}</bdi>
        </label>
      ))}
    </div>
  )
}
