/*
 * Lists who is employed at a property, above a form for hiring, and opens with the roles that the
 * site's templates call for. PropertyStaff picks the contracts out of the shared state and hands
 * each to a StaffRecord, which shows the terms to any seat but the status and editing controls to
 * the DM alone. Nothing is changed in place: a status button sends a command that holds the
 * contract before and after.
 */
import { memo } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { periodText } from '#model/base/text.ts'
import type { EstateStaff } from '#model/records/estates/estate-staff.ts'
import { siteTemplates } from '#model/rules/estates/property-storage.ts'
import { Person } from '#ui/icons/person.tsx'
import type { PropertyPart } from '../operations/property-part.ts'
import { WorkState } from '../operations/work-state.tsx'
import { type StatusAction, StatusActions } from '../status-actions.tsx'
import { useSteadyOrder } from '../use-steady-order.ts'
import { HireForm } from './hire-form.tsx'
import { managerTerms } from './manager-terms.ts'
import { StaffContractEditor } from './staff-contract-editor.tsx'

/** Who works at a property, on what terms, and who is to come. */
export function PropertyStaff({ holding, site, state }: PropertyPart) {
  // Contracts are picked by property and not by status, so dismissed and denied ones pass this
  // filter too.
  const staff = useSteadyOrder(state.staff.filter(({ propertyId }) => propertyId === holding.id))
  // A minimum of 0 yields an empty array, which flatMap drops. A role 'Miller' with minimum 2 and
  // purpose 'grinding' becomes 'Miller: 2 for grinding'. Templates aren't added up: two that need
  // the same role give two entries.
  const needed = siteTemplates(state, site).flatMap((template) =>
    (template.staff ?? []).flatMap(({ role, minimum, purpose }) =>
      minimum > 0 ? `${role}: ${minimum} for ${purpose}` : [],
    ),
  )
  return (
    <>
      <div className="work-records">
        <p>
          <strong>{needed.join(' · ') || 'No required operating staff.'}</strong>{' '}
          <span className="small hint">
            Owning an empty property or using basic storage does not create a worker requirement.
          </span>
        </p>
        {staff.map((contract) => (
          <StaffRecord key={contract.id} contract={contract} />
        ))}
      </div>
      <HireForm propertyId={holding.id} />
    </>
  )
}

/**
 * memo compares the contract by identity, so a record whose contract object stayed the same isn't
 * drawn again just because the list was.
 */
const StaffRecord = memo(function StaffRecord({ contract }: { contract: EstateStaff }) {
  const { name, role, status, npcId, wageCopper, periodDays, notes } = contract
  // For anybody who isn't a manager this is an empty string, which also drops the separating dot
  // below.
  const authority = managerTerms(contract)
  const isDm = useSeat().role === 'dm'
  const portrait = useLedgerValue(({ purses }) => (npcId ? findById(purses, npcId)?.portrait : undefined))
  return (
    <article className="work-record">
      <Person name={name} portrait={portrait} />
      <div className="work-record-body">
        <h5 className="work-name">
          {name} · {role}
          <WorkState state={status} />
        </h5>
        <p className="work-meta">
          <strong>
            {formatCopper(wageCopper)} / {periodText(periodDays)}
          </strong>
          {authority && ` · ${authority}`}
        </p>
        {notes && <p className="say">{notes}</p>}
        {isDm && (
          <>
            <StaffActions contract={contract} />
            <div className="work-more">
              <StaffContractEditor contract={contract} />
            </div>
          </>
        )}
      </div>
    </article>
  )
})

function StaffActions({ contract }: { contract: EstateStaff }) {
  // A proposed contract has four actions, with approval standing out and denial added at the end;
  // any other status has three. A paused contract becomes active again through the first one.
  const isProposed = contract.status === 'proposed'
  const actions: readonly StatusAction<EstateStaff['status']>[] = [
    { status: 'active', label: 'Approve / activate', variant: isProposed ? 'secondary' : 'ghost' },
    { status: 'paused', label: 'Pause' },
    { status: 'dismissed', label: 'Dismiss' },
    ...(isProposed ? [{ status: 'denied', label: 'Deny' } as const] : []),
  ]
  return (
    <StatusActions
      name={contract.name}
      actions={actions}
      command={(status) => ({ kind: 'estate-staff', before: contract, staff: { ...contract, status } })}
    />
  )
}
