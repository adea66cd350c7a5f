/*
 * Adds two pages to the server of the board windows and returns functions that build their
 * addresses. The pages read the user's state on each request, so they follow later changes to it.
 * The secret is drawn anew on each call, so addresses from an earlier process stop working.
 */
import { randomBytes } from 'node:crypto'
import { type Call, Refusal } from '../../shared/http'
import { boardPage } from '../boards/boardPage'
import { sendPage } from '../boards/BoardWindows'
import type { Sidecar } from '../Sidecar'

/**
 * Pages of the simulated LinkedIn for the system's browser: the user's profile, and each published text. Returns their
 * addresses, which can't be guessed.
 */
export function publishedPages(sidecar: Sidecar) {
  const secret = randomBytes(16).toString('hex')
  // The port is read when an address is built, not when the pages are registered.
  const addressOf = (path: string) =>
    `http://127.0.0.1:${sidecar.windows.port}/linkedin-pages/${secret}${path}`
  // A wrong secret, a missing user, an unknown draft and an unpublished one all give this same
  // answer.
  const notFound = () => new Refusal(404, { detail: 'page_not_found' })

  function signedIn({ params }: Call) {
    const user = sidecar.userOrNull
    if (params.secret !== secret || !user) throw notFound()
    return user
  }

  sidecar.windows.pages
    .on('GET', '/linkedin-pages/:secret', (call) => {
      const { name, headline, about } = signedIn(call).linkedinProfile
      return sendPage(call, boardPage(name, { text: `${headline}\n\n${about}` }))
    })
    .on('GET', '/linkedin-pages/:secret/:draft', (call) => {
      const { drafts, linkedinProfile } = signedIn(call)
      const attempt = drafts.find(({ draft }) => draft.id === call.params.draft)?.publication
      if (attempt?.phase !== 'published') throw notFound()
      const { format, title, text } = attempt.snapshot
      // An article is headed by its title. A post's text already begins with its title, so its
      // page carries the profile's current name.
      return sendPage(call, boardPage(format === 'article' ? title : linkedinProfile.name, { text }))
    })

  return { profile: () => addressOf(''), text: (draft: string) => addressOf(`/${draft}`) }
}
