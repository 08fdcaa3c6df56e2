/*
 * Draws one character as a row in the party's list: the name as a link to the sheet, then
 * experience, health, armor class, inventory and a menu with the rarer actions. What it shows
 * comes from the purse, its readout and an imported sheet looked up in the table. Editing and
 * removal go out from here, placement and inventory go to the caller, and the permissions dialog
 * is the only thing the row keeps state for.
 */
import { Backpack, Shield } from 'lucide-react'
import { useState } from 'react'
import { clsx } from 'clsx'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { ImportedSheet } from '#model/records/characters/imported-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { parseLegacyExperience, readyLevel, xpProgressText } from '#model/rules/characters/experience.ts'
import { OverflowMenu } from '#shell/frame/overflow-menu.tsx'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { dialogOnPress } from '#ui/dialogs/dialog-on-press.tsx'
import { HitPointMeter } from '#ui/hit-point-meter.tsx'
import { Person } from '#ui/icons/person.tsx'
import { removePurse } from '../purses/remove-purse-button.tsx'
import { classText, type PartyReadout } from './use-party-readouts.ts'

/**
 * Its code is fetched separately, so a list of many rows doesn't bring the dialog along before
 * somebody asks for it.
 */
const PermissionsDialog = dialogOnPress(
  async () => (await import('../permissions/character-permissions.tsx')).PermissionsDialog,
)

interface ProfileRowProps {
  table: CampaignTable
  purse: Purse
  /**
   * Without one, the name is plain text instead of a link, and the experience stays empty.
   */
  readout: PartyReadout | undefined
  /**
   * While true, allowing edits and removing are disabled and give a reason. Permissions, placement
   * and inventory remain open.
   */
  isLocked: boolean
  /** Its placement lies beside the list. */
  isPlaced: boolean
  onPlacement: () => void
  onInventory: () => void
}

/** One character at a glance, and the way to the sheet. */
export function ProfileRow(props: ProfileRowProps) {
  const { table, purse, readout, isLocked, isPlaced, onPlacement, onInventory } = props
  // A purse that says nothing about editing counts as not allowed, so the menu shows the switch as
  // off and the first press allows it.
  const { id, name, portrait, editingAllowed = false } = purse
  const imported = importedSheetOf(table, id)
  const { command } = useLedgerActions()
  // The dialog is mounted only while this is true, so each opening starts afresh.
  const [isPermitting, setPermitting] = useState(false)
  // Missing figures become 0, and 0 is then treated as unknown: a maximum of 0 hides the meter and
  // an armor class of 0 gives way to the imported one, or to a dash.
  const { hp = 0, maxHp = 0, ac = 0 } = readout?.body ?? {}
  // Built once, because it goes inside a link or a plain block depending on whether there is a
  // sheet to open.
  const who = (
    <>
      <Person name={name} portrait={portrait} />
      <span className="profile-text">
        <h3 className="profile-name">{name}</h3>
        <span className="small hint">{classText(table, purse, readout?.body) || 'Character'}</span>
      </span>
    </>
  )
  // The menu's wrapper carries the character's id in data-placement. The list searches for that
  // mark to put focus back on the menu button when the placement slip closes, so the mark has to
  // stay around the button, and no other button should come before it in there.
  return (
    <li className={clsx('profile', isPlaced && 'is-chosen')}>
      {readout ? (
        <AppLink href={characterSheetHref(id)} className="profile-way">
          <span className="read-aloud">Open sheet: </span>
          {who}
        </AppLink>
      ) : (
        <div className="profile-way">{who}</div>
      )}
      <p className="profile-xp">{readout && <Experience purse={purse} sheet={readout.body} imported={imported} />}</p>
      <div className="profile-health">
        <p className="figure">
          {maxHp > 0 ? (
            <>
              <strong>{hp}</strong> <span className="hint">/ {maxHp} HP</span>
            </>
          ) : (
            <span className="hint">
              {imported?.hitPoints ? `${imported.hitPoints} HP · imported sheet` : 'HP not recorded'}
            </span>
          )}
        </p>
        {maxHp > 0 && <HitPointMeter hp={hp} max={maxHp} />}
      </div>
      <p className="profile-ac figure" title="Armor class">
        <Shield className="ico" aria-hidden />
        <span className="read-aloud">Armor class</span> <strong>{ac || imported?.armorClass || '—'}</strong>
      </p>
      <Button variant="ghost" className="profile-pack" aria-label={`Inventory of ${name}`} onClick={onInventory}>
        <Backpack className="ico" aria-hidden /> <span>Inventory</span>
      </Button>
      <div className="profile-more" data-placement={id}>
        <OverflowMenu
          label={`Actions for ${name}`}
          items={[
            {
              label: 'Allow character editing',
              isOn: editingAllowed,
              disabledReason: isLocked ? 'When it is your turn' : undefined,
              // Sends the opposite of what this render shows: while editing is allowed, the
              // command carries false. A failure is reported and not awaited, as the menu has
              // nothing to do afterwards.
              onSelect: () =>
                void reportFailure(() => command({ kind: 'character-editing', purseId: id, allowed: !editingAllowed })),
            },
            { label: 'Permissions…', onSelect: () => setPermitting(true) },
            { label: 'Manage placement & downtime', onSelect: onPlacement },
            {
              label: 'Remove',
              tone: 'danger',
              disabledReason: isLocked ? 'When it is your turn' : undefined,
              // The menu's other choices are near.
              onSelect: () => void removePurse(purse, true),
            },
          ]}
        />
      </div>
      {isPermitting && <PermissionsDialog purse={purse} onClose={() => setPermitting(false)} />}
    </li>
  )
}

/**
 * The sheet is required, while the imported one may be missing; the row leaves this out when it
 * has no readout.
 */
interface ExperienceProps {
  purse: Purse
  sheet: CharacterSheet
  imported: ImportedSheet | undefined
}

/**
 * Gives text without a paragraph of its own, since the row's paragraph is there in any case and
 * stays empty when there is nothing to tell.
 */
function Experience({ purse, sheet, imported }: ExperienceProps) {
  // Puts the XP to go by into a copy of the sheet. An own value of 0 is kept; an imported 0 turns
  // into undefined, as if nothing had been recorded.
  const progress = { ...sheet, xp: purse.sheet?.xp ?? (parseLegacyExperience(imported) || undefined) }
  // Null means no new level is due. It is compared with null explicitly, so the notice doesn't
  // depend on whether the number is truthy, and a space is put before it only when a progress text
  // precedes it.
  const ready = readyLevel(progress)
  const text = xpProgressText(progress)
  return (
    <>
      {text}
      {ready !== null && (
        <>
          {text && ' '}
          <strong className="gain">Ready to level up: level {ready}</strong>
        </>
      )}
    </>
  )
}
