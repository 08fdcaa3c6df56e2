/*
 * Requests the announcement once after mounting and shows it as a labelled aside, or renders
 * nothing while there is none to show.
 */
import { useEffect, useState } from 'react'
import type { AnswerAt } from '#contract/accounts/account-operations.ts'
import { accountRequest } from '#rooms/account-service/account-request.ts'
import { SmallCaps } from '../site-marks.tsx'

/** What the site's owner has to say to everybody. */
export function SiteAnnouncement() {
  const [answer, setAnswer] = useState<AnswerAt<'site-announcement'>>()
  useEffect(() => {
    const visit = new AbortController()
    // The empty second handler swallows a failed request, so `answer` stays undefined and the page
    // carries on without a message.
    accountRequest('site-announcement', undefined, visit.signal).then(setAnswer, () => {})
    return () => visit.abort()
  }, [])
  const announcement = answer?.announcement
  if (!announcement) return null
  return (
    <aside className="landing-announcement" aria-label="Site announcement">
      <SmallCaps>From the owner</SmallCaps>
      <h2 className="subheading">{announcement.title}</h2>
      <p>{announcement.message}</p>
    </aside>
  )
}
