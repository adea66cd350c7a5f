import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { findActiveHhAccount, hhAccountLabel } from '@/lib/hhAccounts'
import { carryOut } from '@/lib/sidecar/carryOut'
import { type HhAccount, isSidecarHanging, type SidecarClient } from '@/lib/SidecarClient'
import { useToast } from '@shared/composables/useToast'
import { t } from '@shared/i18n'
import { hasLocalHhSignIn } from '@shared/lib/hhMissingText'
import { sharedCall } from '@shared/lib/sharedCall'
import { init } from './connection'
import { beginInSession } from './storeEpoch'

type Id = HhAccount['id']

const list = shallowRef<readonly HhAccount[] | null>(null)
const failed = ref(false)
const switching = ref(false)

/**
 * The HH accounts of the sidecar, and the active one, with which local runs apply. The service has HH accounts of its
 * own: see `activeHhAccount` in the shared package.
 */
export const hhAccounts = reactive({
  /** Null until they have been read. */
  list,
  active: computed(() => findActiveHhAccount(list.value ?? [])),
  /** The last attempt to read them has failed. */
  failed,
  switching,
})

watch(list, (accounts) => (hasLocalHhSignIn.value = (accounts ?? []).length > 0), { flush: 'sync' })

/** Raised by each request for the accounts and by each change of them. */
let revision = 0

const reading = sharedCall(async () => {
  const isSameUser = beginInSession()
  for (;;) {
    const client = await init()
    const asked = revision
    let isHanging = false
    const answer =
      client &&
      (await client.hhAccounts().catch((error: unknown) => {
        isHanging = isSidecarHanging(error)
        return null
      }))
    if (!isSameUser()) return false
    // An answer from before a switch would undo it.
    if (asked !== revision && !isHanging) continue
    failed.value = answer === null
    if (answer) list.value = answer
    return answer !== null
  }
})

/** Reads the accounts. Returns whether that has worked. */
export function refreshHhAccounts(): Promise<boolean> {
  revision++
  // Pages show that they are being loaded again.
  if (!list.value) failed.value = false
  return reading.call()
}

/**
 * Changes an account. `send` returns the fields as the sidecar has stored them. If its answer is lost, `isDone` is asked
 * about the account. Rejects when the change was refused or not made.
 */
export async function changeHhAccount(
  id: Id,
  send: (client: SidecarClient) => Promise<Partial<HhAccount>>,
  isDone: (account: HhAccount) => boolean,
): Promise<void> {
  const isSameUser = beginInSession()
  const client = await init()
  if (!client) throw new Error('no sidecar')
  await carryOut(
    async () => {
      const stored = await send(client)
      if (isSameUser()) take(id, stored)
    },
    async () => {
      if (!isSameUser()) return true
      if (!(await refreshHhAccounts())) throw new Error('no answer')
      const account = list.value?.find((one) => one.id === id)
      return account !== undefined && isDone(account)
    },
  )
}

function take(id: Id, fields: Partial<HhAccount>): void {
  revision++
  const others: Partial<HhAccount> = fields.is_active ? { is_active: 0 } : {}
  list.value = list.value?.map((one) => ({ ...one, ...(one.id === id ? fields : others) })) ?? null
}

/** Makes another account active, and says whether that has worked. */
export async function switchHhAccount(id: Id): Promise<void> {
  if (switching.value || id === hhAccounts.active?.id) return
  const toast = useToast()
  const isSameUser = beginInSession()
  switching.value = true
  try {
    await changeHhAccount(
      id,
      async (client) => {
        await client.activateHhAccount(id)
        return { is_active: 1 }
      },
      (account) => Boolean(account.is_active),
    )
    if (isSameUser() && hhAccounts.active) {
      toast.success(t('Выбран {p0}', { p0: hhAccountLabel(hhAccounts.active) }))
    }
  } catch {
    if (isSameUser()) toast.error(t('Не удалось переключить HH-аккаунт.'))
  } finally {
    if (isSameUser()) switching.value = false
  }
}

export function resetHhAccounts(): void {
  reading.forget()
  revision++
  list.value = null
  failed.value = switching.value = false
}
