export interface DmAccount {
  id: string
  token: string
}

/** One network may make few accounts an hour, so each comes from one of its own. */
const someAddress = () => Array.from({ length: 3 }, () => Math.floor(Math.random() * 256)).join('.')

/** Makes an account on a running server, for journeys that are about something else than accounts. */
export async function createDmAccount(site: string, email = 'dm@example.org', name = 'Dana'): Promise<DmAccount> {
  const signedUp = await fetch(`${site}/api/account/auth/sign-up/email`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'x-forwarded-for': `10.${someAddress()}` },
    body: JSON.stringify({ email, password: 'correct horse battery', name }),
  })
  const token = signedUp.headers.get('set-auth-token')
  if (!token) throw new Error(`The server made no account: ${await signedUp.text()}`)
  const session = await fetch(`${site}/api/account/auth/get-session`, { headers: { authorization: `Bearer ${token}` } })
  const { user } = (await session.json()) as { user: { id: string } }
  return { id: user.id, token }
}

/** Runs in every page before the application: an empty device becomes the DM's own, with the DM signed in. */
export function moveIn({ id, token }: DmAccount) {
  // An empty window keeps nothing.
  if (window.origin === 'null' || window.localStorage.length > 0) return
  window.localStorage.setItem('coinreckon.account.token.v1', token)
  window.localStorage.setItem('velto.owner.main', id)
  window.localStorage.setItem('velto.guide.offer.v3', 'no')
}

/** Runs in every page before the application: it takes the page for one that it loaded itself, without an opening. */
export function skipOpening() {
  if (window.origin === 'null') return
  const key = 'coinreckon.navigation.resume.v1'
  const resume = () =>
    window.sessionStorage.setItem(key, JSON.stringify({ path: window.location.pathname, at: Date.now() }))
  resume()
  // It believes only what is fresh, and may take long to start.
  const renewal = setInterval(() => {
    if (window.sessionStorage.getItem(key)) resume()
    else clearInterval(renewal)
  }, 2000)
}
