/*
 * Frames the sheet editor: tabs and a line of vital numbers above, the chosen section below. The
 * section is held by the caller, so a pressed tab goes out through onSection and comes back as a
 * prop that picks the component. Every section gets the same open sheet, so the numbers above
 * follow edits made below.
 */
import { type ReactNode, useEffect, useId, useRef } from 'react'
import type { OpenSheet } from '#ledger/sheets/sheet-requests.ts'
import { signedNumber } from '#model/records/characters/abilities.ts'
import { tabPanel, Tabs } from '#ui/menus/tabs.tsx'
import { AbilitiesSection } from './abilities-section.tsx'
import { CombatSection } from './combat-section.tsx'
import { DetailsSection } from './details-section.tsx'
import { type EditSection, editSections } from './edit-sections.ts'
import { GearSection } from './gear-section.tsx'
import { SpellsSection } from './spells-section.tsx'
import './edit.css'

/**
 * Typed as a Record over the section ids, so a new id without a component here fails the type
 * check.
 */
const contents: Record<EditSection, (props: { open: OpenSheet }) => ReactNode> = {
  combat: CombatSection,
  abilities: AbilitiesSection,
  spells: SpellsSection,
  gear: GearSection,
  details: DetailsSection,
}

interface EditViewProps {
  open: OpenSheet
  section: EditSection
  onSection: (section: EditSection) => void
  /** Stands with the character's details. */
  assignment?: ReactNode
}

/** Every field of the sheet, in five sections. */
export function EditView({ open, section, onSection, assignment }: EditViewProps) {
  const { ac, hp, maxHp, tempHp, speed, proficiency } = open.sheet
  const id = useId()
  // Another section is another component, so switching tabs drops the local state of the one left,
  // such as the last hit in combat. Edits in the open sheet stay.
  const Section = contents[section]
  const head = useRef<HTMLDivElement>(null)
  // What was pressed to get here may be gone, and with it the place of whoever goes by keyboard or by ear.
  useEffect(() => {
    // Focus on the body means that nothing holds it. Only then does it move to the first element
    // in the head with tabindex 0; a focus already set elsewhere is not taken away.
    if (document.activeElement === document.body) head.current?.querySelector<HTMLElement>('[tabindex="0"]')?.focus()
  }, [])
  // The disabled fieldset locks the section's form controls during a save. Tabs and assignment
  // stand outside it and are not locked by it.
  return (
    <>
      <div ref={head} className="edit-head">
        <Tabs label="Character sheet sections" prefix={id} tabs={editSections} current={section} onChange={onSection} />
        <ul className="edit-vitals">
          <li>
            AC <strong>{ac}</strong>
          </li>
          <li>
            HP{' '}
            <strong>
              {hp} / {maxHp}
              {tempHp > 0 && ` (+${tempHp} temp)`}
            </strong>
          </li>
          <li>
            Speed <strong>{speed}</strong>
          </li>
          <li>
            Proficiency <strong>{signedNumber(proficiency)}</strong>
          </li>
        </ul>
      </div>
      <div {...tabPanel(id, section)}>
        <fieldset disabled={open.isSaving} className="min-w-0 pt-4">
          <Section open={open} />
        </fieldset>
        {section === 'details' && assignment && <div className="edit-assignment">{assignment}</div>}
      </div>
    </>
  )
}
