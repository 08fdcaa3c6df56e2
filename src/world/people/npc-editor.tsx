/*
 * Holds the form in which the DM creates or configures an NPC, and the helper that prepares a copy
 * of one. A draft starts from the stored NPC, from a template or from a blank, gathers the edits
 * of the fields, and is turned into a save or a create command on submit. Starting funds travel
 * inside the same draft but are split off before the NPC is sent. While the form is open it
 * reports unsaved changes upwards, and when it closes because the NPC was removed it hands the
 * draft over.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { copyName } from '#ledger/duplicates.ts'
import { getWholeTable } from '#ledger/snapshot.ts'
import { findById } from '#model/base/index-of-id.ts'
import { maxCopper } from '#model/base/money/coins.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { must } from '#model/base/refusal.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { serviceProviderKinds } from '#model/records/places/service-kinds.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { campaignDraftPlace } from '#storage/device/whose.ts'
import { TextLink } from '#shell/links/text-link.tsx'
import { LocationImageField } from '#shell/location-image-field.tsx'
import { locationOptions } from '#shell/location-options.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { LongTextField, TextField } from '#ui/controls/text-field.tsx'
import { CoinAmountField } from '#ui/money/coin-amount-field.tsx'
import { OfferedServices } from '../services/npc-service-permissions.tsx'

/** A template for somebody else: with all that was written, but neither money nor goods nor a player's voice. */
export function duplicateNpc(npc: Npc, { purses }: Pick<CampaignTable, 'purses'>): Npc {
  // The names to avoid are those of all purses, player characters included, not just those of
  // NPCs.
  const taken = purses.map(({ name }) => name)
  // The replaced fields have to follow the spread, or the original's id, name and controller would
  // win. The 160 is the same limit as that of the name field below, so a copied name still fits
  // there.
  return { ...npc, id: randomId(), name: copyName(npc.name, 160, taken), controllerPurseId: null }
}

/**
 * With `npc` the form configures somebody who exists; without it, it creates somebody, beginning
 * from `template` if one is given.
 */
interface NpcEditorProps {
  table: CampaignTable
  npc?: Npc
  template?: Npc | undefined
  /**
   * Gets the id of the draft. A new NPC has one before it is created, so the caller can find them
   * right after.
   */
  onDone: (npcId: string) => void
  onDirty?: (isDirty: boolean) => void
  /** The NPC was removed, and the form went with it: this is what stood there unsaved. */
  onLost?: (draft: Npc) => void
}

/** Somebody as the DM writes them down. */
export function NpcEditor({ table, npc, template, onDone, onDirty, onLost }: NpcEditorProps) {
  // Used for the starting place of a blank NPC, for the options of the location field, and to tell
  // whether the campaign has any place at all.
  const market = readMarket(table.journal.market)
  // Somebody may be moved elsewhere while their description is written here.
  const edit = useDraft<Npc & { copper?: number }>({
    form: `npc/${npc?.id ?? 'new'}`,
    subject: 'NPC',
    stored: npc,
    // The place falls back in steps: the market's current location, else that of the last NPC in
    // the list, else an empty string. With no current location and a last NPC at "docks", the form
    // begins with "docks"; the empty string is refused on submit until a place is chosen.
    blank: () => ({
      id: randomId(),
      name: '',
      description: '',
      // Those of one place are often written down one after the other.
      locationId: market.currentLocationId ?? readWorld(table.journal.world).npcs.at(-1)?.locationId ?? '',
      visible: true,
      barterAllowed: false,
      controllerPurseId: null,
    }),
    begun: template,
    // Where somebody is gone, it goes on in a form for somebody new.
    textOf: () => '',
  })
  // `base` goes out as `before` with a save, next to the edited NPC, so the command carries both
  // what the edit rests on and what it became.
  const { base, change, isDirty } = edit
  /** Only who is new gets funds here. */
  const { copper = 0, ...draft } = edit.draft
  // True while the portrait field reports that it is busy; submit refuses for that long.
  const [isPainting, setPainting] = useState(false)
  // Only purses of the party that belong to a player character can be given the NPC's voice. The
  // DM isn't a purse: the select shows the extra option "dm", which is turned into null in the
  // draft and back again for display.
  const controllers = table.purses.filter((purse) => !purse.nonParty && isPlayerCharacter(table, purse))
  const submit = () => {
    // Sent before the field is done, the draft could still lack the picture that was just chosen.
    must(!isPainting, 'Wait for the portrait to finish processing.')
    must(draft.locationId, 'Choose where this NPC is.')
    // An existing NPC goes out without funds, since `copper` was split off above and their money
    // isn't configured in this form. A new one starts with the chosen copper, 0 if untouched, and
    // an empty inventory.
    return npc
      ? { kind: 'npc-save' as const, before: base, npc: draft }
      : { kind: 'npc-create' as const, npc: draft, copper, inventory: [] }
  }
  // Runs again whenever `isDirty` or the callback itself changes, so a parent that passes a new
  // function on each render is told the same value repeatedly.
  useEffect(() => onDirty?.(isDirty), [onDirty, isDirty])
  // An effect event sees the values of the latest render. A plain function used by the effect
  // below, which has no dependencies, would keep the draft as it was when the form opened.
  const leave = useEffectEvent(() => {
    // Without a table, the campaign is another one.
    const now = getWholeTable()
    // Four things must hold: the form was for an existing NPC, something was unsaved, a table is
    // still there, and the NPC is no longer in it. Closing the form while the NPC exists therefore
    // reports nothing.
    if (npc && isDirty && now && !findById(readWorld(now.journal.world).npcs, npc.id)) onLost?.(draft)
  })
  // The effect does its work in the cleanup alone, and the empty dependency list ties that to the
  // form going away instead of to every edit.
  useEffect(() => () => leave(), [])
  // Counts by the known kinds, so an entry in the draft that isn't among them adds nothing to the
  // hint.
  const services = serviceProviderKinds.filter((kind) => draft.services?.includes(kind)).length
  // Blacksmith work is a flag of its own and not one of those kinds, so it is added as 0 or 1: two
  // kinds and the flag read "3 offered".
  const offered = services + Number(draft.blacksmithServices ?? false)
  return (
    <WorldActionForm
      label={npc ? 'Save NPC configuration' : 'Create NPC'}
      submit={submit}
      edit={edit}
      foot={!npc && draft.name.trim() && <p className="small hint">{draft.name.trim()} isn't saved yet.</p>}
      onDone={() => onDone(draft.id)}
    >
      <div className="people-fields">
        <TextField label="NPC name" required maxLength={160} {...edit.field('name')} />
        <div className="field">
          <span className="label">NPC location</span>
          <SearchSelect
            label="NPC location"
            placeholder="Choose location"
            {...edit.field('locationId')}
            options={locationOptions(market)}
          />
          {market.locations.length === 0 && (
            <span className="help">
              Every NPC needs a place:{' '}
              {/* What was typed is here again afterwards, unless nothing may stay on the device. */}
              <TextLink href="/market#market-locations" ignoreBlocker={campaignDraftPlace() !== undefined}>
                Add a first place
              </TextLink>
            </span>
          )}
        </div>
        <LongTextField
          label="Description"
          hint="Players who meet this NPC read it. Keep secrets in your journal, as “DM private”."
          rows={4}
          maxLength={4000}
          {...edit.field('description')}
        />
        <div>
          <CheckboxRow label="Visible to players at this location" {...edit.tick('visible')} />
          <CheckboxRow label="Bartering allowed" {...edit.tick('barterAllowed')} />
        </div>
      </div>
      <div>
        <FoldSection look="line" title="NPC portrait" hint={draft.portrait ? 'An image' : 'Drawn from the name'}>
          <LocationImageField label="NPC portrait" {...edit.field('portrait')} onBusyChange={setPainting} />
        </FoldSection>
        <FoldSection look="line" title="Services" hint={offered > 0 ? `${offered} offered` : 'None'}>
          <CheckboxRow
            label="Offers blacksmith services"
            hint="Enable only when this NPC agrees to accept commissions. Configure the linked forge's skill, materials, parts and enchantments in its shop. It has to be of the type Smith."
            checked={draft.blacksmithServices ?? false}
            onChange={(blacksmithServices) => change({ blacksmithServices })}
          />
          <OfferedServices services={draft.services} onChange={(services) => change({ services })} />
        </FoldSection>
        <FoldSection
          look="line"
          title="NPC controller"
          hint={findById(controllers, draft.controllerPurseId ?? '')?.name ?? 'Dungeon Master (default)'}
        >
          <div className="field">
            <SearchSelect
              label="NPC controller"
              value={draft.controllerPurseId ?? 'dm'}
              options={[{ value: 'dm', label: 'Dungeon Master (default)' }, ...controllers]}
              onChange={(id) => change({ controllerPurseId: id === 'dm' ? null : id })}
            />
            <span className="help">
              A delegated controller can speak and accept or counter offers for this NPC. Configuration and stock remain
              DM-controlled. Their player also reads all that others have said to this NPC so far, and can accept offers
              that they made themselves. While their character is elsewhere, you are asked instead. The NPC offers no
              services meanwhile.
            </span>
          </div>
        </FoldSection>
        {!npc && (
          <FoldSection look="line" title="Starting funds" hint={formatCopper(copper)}>
            <CoinAmountField
              label="Starting funds (copper)"
              value={copper}
              onChange={(funds) => change({ copper: funds })}
              max={maxCopper}
            />
          </FoldSection>
        )}
      </div>
    </WorldActionForm>
  )
}
