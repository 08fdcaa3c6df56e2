import { findById } from '../../base/index-of-id.ts'
import { decisionText, type Teller } from './answer.ts'

const propertyHref = (propertyId: string) => `/features/properties#property-${encodeURIComponent(propertyId)}`

/** A contract doesn't say who proposed it: whoever owns the place is told who works there. */
export const hireAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.propertyOperations?.staff ?? []).flatMap(({ id, propertyId, name, status }) => {
    const property = findById(table.holdings, propertyId)
    if (!property || !isOwn(property.purseId) || (status !== 'active' && status !== 'denied')) return []
    const text = status === 'active' ? `${name} works at ${property.name}` : `The DM declined to hire ${name}`
    return [{ id, status, purseId: property.purseId, text, href: propertyHref(propertyId) }]
  })

export const jobAnswers: Teller = ({ table, isAsker }) =>
  (table.journal.propertyOperations?.jobs ?? [])
    .filter((job) => isAsker(job) && job.status !== 'draft')
    .map(({ id, propertyId, name, status, message }) => {
      const isRefused = status === 'denied' || status === 'cancelled'
      const text = isRefused ? decisionText('work', status, name, message) : decisionText('work', 'approved', name)
      return { id, status, text, href: propertyHref(propertyId) }
    })

export const withdrawalAnswers: Teller = ({ table, isAsker }) =>
  (table.journal.propertyOperations?.withdrawals ?? [])
    .filter((request) => isAsker(request) && request.status !== 'pending' && request.status !== 'cancelled')
    .map(({ id, propertyId, status, reason }) => {
      const text = decisionText('withdrawal', status === 'denied' ? status : 'approved', reason)
      return { id, status, text, href: propertyHref(propertyId) }
    })

export const boardingAnswers: Teller = ({ table, isOwn }) =>
  (table.journal.fleet?.boarding ?? [])
    .filter(({ purseId, status }) => isOwn(purseId) && status !== 'pending')
    .map(({ id, purseId, propertyId, action, status }) => {
      const ship = findById(table.holdings, propertyId)?.name ?? 'the ship'
      const text = decisionText('request', status, `${action === 'board' ? 'to board' : 'to leave'} ${ship}`)
      return { id, status, purseId, text, href: propertyHref(propertyId) }
    })

export const voyageAnswers: Teller = ({ table, isAsker }) =>
  (table.journal.fleet?.voyages ?? [])
    .filter((voyage) => isAsker(voyage) && voyage.status !== 'proposed')
    .map(({ id, propertyId, status, message }) => {
      const isRefused = status === 'denied' || status === 'cancelled'
      const text = isRefused ? decisionText('voyage', status, message) : decisionText('voyage', 'approved')
      return { id, status, text, href: propertyHref(propertyId) }
    })
