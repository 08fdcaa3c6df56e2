export interface DmAccount {
  id: string
  token: string
}

/** Makes an account on a running server, for journeys that are about something else than accounts. */
export async function createDmAccount(site: string, email = 'dm@example.org'): Promise<DmAccount> {
  const signedUp = await fetch(`${site}/api/account/auth/sign-up/email`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email, password: 'correct horse battery', name: 'Dana' }),
  })
  const token = signedUp.headers.get('set-auth-token')
  if (!token) throw new Error(`The server made no account: ${await signedUp.text()}`)
  const session = await fetch(`${site}/api/account/auth/get-session`, { headers: { authorization: `Bearer ${token}` } })
  const { user } = (await session.json()) as { user: { id: string } }
  return { id: user.id, token }
}

/** What the DM's own device keeps: who is signed in, and whose its campaign is. */
export function dmStorage(site: string, { id, token }: DmAccount) {
  const localStorage = [
    { name: 'coinreckon.account.token.v1', value: token },
    { name: 'velto.owner.main', value: id },
  ]
  return { cookies: [], origins: [{ origin: site, localStorage }] }
}

/** Runs in every page before the application: it takes the page for one that it loaded itself, without an opening. */
export function skipOpening() {
  // An empty window keeps nothing.
  if (window.origin === 'null') return
  const resume = { path: window.location.pathname, at: Date.now() }
  window.sessionStorage.setItem('coinreckon.navigation.resume.v1', JSON.stringify(resume))
}
