/*
 * Keeps a list of excluded companies on each HH account and tells other code, through
 * `isExcluded`, whether a company is on it. Names are compared after `oneLine` and in lower case,
 * but stored with the case that the user typed. Reading without an account gives an empty list,
 * while adding and deleting are refused.
 */
import { oneLine } from '../../../shared/src/utils/oneLine'
import { optional, text, whole } from '../../shared/fields'
import { chosenAccount } from '../accounts/accountEndpoints'
import type { HhAccount } from '../accounts/HhAccounts'
import { type Endpoint, endpoint, refuse } from '../http/endpoint'
import type { Person } from '../people'

/**
 * Used on both sides of the comparison, so "Ромашка" and "РОМАШКА" are the same company.
 */
const plain = (company: string) => oneLine(company).toLowerCase()

/** Whether the user has excluded the company for this HH account. */
export const isExcluded = (account: HhAccount | null, company: string): boolean =>
  account?.blacklist.some((entry) => plain(entry.company_name) === plain(company)) ?? false

/**
 * For the endpoints that change the list: they need an account to write to.
 */
function accountWithList(person: Person, id: string | undefined) {
  const account = chosenAccount(person, id)
  if (!account) throw refuse(409, 'no_active_session', 'Сначала подключи аккаунт HH.')
  return account
}

/** The companies that get no applications. Each HH account has its own list. */
export function blacklistEndpoints(): Endpoint[] {
  return [
    endpoint('GET /blacklist', {
      query: { hh_session_id: optional(text()) },
      answer: ({ query }, person) => ({ items: chosenAccount(person, query.hh_session_id)?.blacklist ?? [] }),
    }),
    endpoint('POST /blacklist', {
      body: { company: text({ min: 1, max: 200 }), hh_session_id: optional(whole(1)) },
      answer: ({ body }, person) => {
        const account = accountWithList(person, body.hh_session_id?.toString())
        const { blacklist } = account
        const company = oneLine(body.company)
        // `oneLine` can shorten the name after the field's length check, so it is checked for
        // being empty here.
        if (!company) throw refuse(422, 'company_empty', 'Введи название компании.')
        // A company that is already listed isn't added twice, and the answer is still ok.
        if (!isExcluded(account, company)) {
          // One more than the last id, or 1 for an empty list.
          blacklist.push({ id: (blacklist.at(-1)?.id ?? 0) + 1, company_name: company })
        }
        return { ok: true }
      },
    }),
    endpoint('DELETE /blacklist/:id', {
      query: { hh_session_id: optional(text()) },
      answer: ({ params, query }, person) => {
        const account = accountWithList(person, query.hh_session_id)
        // An unknown id removes nothing and still gets ok.
        account.blacklist = account.blacklist.filter((entry) => entry.id !== Number(params.id))
        return { ok: true }
      },
    }),
  ]
}
