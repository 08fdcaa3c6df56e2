/*
 * Offers the choice of whether tools show their names, once as a hint on the map and lastingly as
 * a checkbox; both write through `setToolNames`, so they stay in step.
 */
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { setToolNames, useNamesShown, useToolNames } from './tool-names.ts'

/** On the first evening the tools tell their names, and this tells how to find them later. */
export function ToolNamesHint({ onChoice }: { onChoice: () => void }) {
  const isFirst = useToolNames() === 'first-use'
  const namesShown = useNamesShown()
  // Without room for names there is nothing to explain, so the hint waits, and the state stays
  // `first-use`.
  if (!isFirst || !namesShown) return null
  const choose = (names: 'shown' | 'hidden') => {
    // Either answer ends `first-use`, so the hint disappears by itself.
    setToolNames(names)
    onChoice()
  }
  return (
    <section className="sheet map-names-hint" data-tone="paper" aria-label="Tool names are showing">
      <h2 className="subheading">Tool names are showing</h2>
      <p className="say">
        Play tools are on the right (and, for the DM, setup tools on the left). To see the name of an icon later, hold
        it or rest the pointer on it.
      </p>
      <div className="map-panel-actions">
        <Button variant="secondary" onClick={() => choose('hidden')}>
          Hide names
        </Button>
        <Button onClick={() => choose('shown')}>Keep showing</Button>
      </div>
    </section>
  )
}

/**
 * `first-use` counts as checked, since names show then too; the first change stores a definite
 * answer and so also ends the hint.
 */
export function ToolNamesChoice() {
  return (
    <CheckboxRow
      label="Show tool names (desktop)"
      checked={useToolNames() !== 'hidden'}
      onChange={(isOn) => setToolNames(isOn ? 'shown' : 'hidden')}
    />
  )
}
