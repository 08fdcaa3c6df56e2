/*
 * Draws one character as a card with level, experience, hit points, armor class and the ways to
 * sheet, inventory and placement. Figures come from the readout first and from an imported sheet
 * where the readout has none. The editing checkbox sends its change to the ledger and shows what
 * the purse says, so it keeps no state of its own; inventory and placement are left to the caller.
 */
import { Backpack, Shield } from 'lucide-react'
import { reportFailure } from '#ledger/run.ts'
import { useLedgerActions } from '#ledger/use-ledger.ts'
import type { CharacterSheet } from '#model/records/characters/character-sheet.ts'
import type { ImportedSheet } from '#model/records/characters/imported-sheet.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { parseLegacyExperience, readyLevel, xpProgressText } from '#model/rules/characters/experience.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { buttonClass } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { HitPointMeter } from '#ui/hit-point-meter.tsx'
import { Person } from '#ui/icons/person.tsx'
import { CharacterPermissionsButton } from '../permissions/character-permissions-button.tsx'
import type { PartyReadout } from './use-party-readouts.ts'

interface ProfileCardProps {
  purse: Purse
  /**
   * Undefined when there is nothing to read for this character. The card then has no experience
   * line and no link to the sheet.
   */
  readout: PartyReadout | undefined
  imported: ImportedSheet | undefined
  isLocked: boolean
  onPlacement: () => void
  onInventory: () => void
}

/** One character at a glance. */
export function ProfileCard({ purse, readout, imported, isLocked, onPlacement, onInventory }: ProfileCardProps) {
  const { command } = useLedgerActions()
  // Zero stands for "not known" in hit points and armor class, which lets the imported values or a
  // dash take over below. The default level is shown only if the purse has a sheet.
  const { level = 1, classes = '', hp = 0, maxHp = 0, ac = 0 } = readout?.body ?? {}
  // Sends the wanted state instead of a toggle, so the command means the same even if the purse
  // has changed in between.
  const allowEditing = (allowed: boolean) =>
    reportFailure(() => command({ kind: 'character-editing', purseId: purse.id, allowed }))
  return (
    <li className="profile">
      <Person name={purse.name} portrait={purse.portrait} />
      <div className="min-w-0">
        <h2 className="subheading">{purse.name}</h2>
        <p className="small hint">
          {purse.sheet ? `Level ${level}${classes && ` · ${classes}`}` : imported?.classLevel || 'Character'}
        </p>
        {readout && <PartyXpLine purse={purse} sheet={readout.body} imported={imported} />}
      </div>
      <div className="profile-health">
        <p className="small flex items-center gap-3">
          {healthText(hp, maxHp, imported)}
          <span className="inline-flex items-center gap-1" title="Armor class">
            <Shield size={15} aria-label="Armor class" /> {ac || imported?.armorClass || '—'}
          </span>
        </p>
        {maxHp > 0 && <HitPointMeter hp={hp} max={maxHp} />}
      </div>
      <CheckboxRow
        label="Allow character editing"
        checked={purse.editingAllowed === true}
        disabled={isLocked}
        onChange={(allowed) => void allowEditing(allowed)}
      />
      <CharacterPermissionsButton purse={purse} />
      <div className="profile-ways">
        {readout && (
          <AppLink href={characterSheetHref(purse.id)} className={buttonClass('secondary')}>
            Open sheet
          </AppLink>
        )}
        <button type="button" className={buttonClass('secondary')} onClick={onInventory}>
          <Backpack size={15} aria-hidden /> Inventory
        </button>
        <button type="button" className={buttonClass('ghost')} onClick={onPlacement}>
          Manage placement & downtime
        </button>
      </div>
    </li>
  )
}

/**
 * Takes the sheet as a required prop, so the caller renders the line only when there is a readout.
 */
interface PartyXpLineProps extends Pick<ProfileCardProps, 'purse' | 'imported'> {
  sheet: CharacterSheet
}

/**
 * Returns nothing when there is neither a progress text nor a level to gain, so that no empty
 * paragraph takes up room.
 */
function PartyXpLine({ purse, sheet, imported }: PartyXpLineProps) {
  // XP on the purse's own sheet wins, even when it is 0, because only null or undefined falls
  // through. The imported experience comes next, and there 0 counts as not recorded: it becomes
  // undefined.
  const progress = { ...sheet, xp: purse.sheet?.xp ?? (parseLegacyExperience(imported) || undefined) }
  const experience = xpProgressText(progress)
  const ready = readyLevel(progress)
  if (!experience && ready === null) return null
  return (
    <p className="small hint">
      {experience}
      {ready !== null && <strong className="gain"> Ready to level up: level {ready}</strong>}
    </p>
  )
}

/**
 * With 7 of 12 hit points it gives "7 / 12 HP". Without a maximum, an imported value of 9 gives "9
 * HP · imported sheet", which says where the number comes from.
 */
function healthText(hp: number, maxHp: number, imported: ImportedSheet | undefined): string {
  // Depends on the maximum and not on the current value: a character at 0 of 12 is down, not
  // unrecorded.
  if (maxHp > 0) return `${hp} / ${maxHp} HP`
  return imported?.hitPoints ? `${imported.hitPoints} HP · imported sheet` : 'HP not recorded'
}
