/*
 * Runs the whole sign-out from a mounted form with unsaved work, against a fake sidecar and an
 * in-memory router, and compares the final route, the sign-in state and the last toast. The
 * sign-out can be held up by the form's question, by the question about drafts and by the writing
 * guard, in that order, and the tests stop it at each of them.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { defineComponent, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { initAuth, isAuthenticated } from '@/auth'
import { registerWritingLeaveGuard } from '@/lib/writingLeaveGuard'
import { resetRunStore, useRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { useUnsavedChangesGuard } from '@shared/composables/useUnsavedChangesGuard'
import { keptDrafts } from '@shared/lib/keptDrafts'
import { fakeSidecar, jwtOf } from '../../../../test/ui/fakeSidecar'
import { useSignOut } from './useSignOut'

let sidecar: ReturnType<typeof fakeSidecar>
beforeEach(async () => {
  // Has to exist before `initAuth` runs, so that each test begins signed in.
  sidecar = fakeSidecar(jwtOf('42'))
  await initAuth()
})

/** A page with unsaved work, and its question. */
async function openForm() {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: ['/form', '/login'].map((path) => ({ path, component: {} })),
  })
  await router.push('/form')
  const asking = ref(false)
  // Assigned in the setup below, which `mount` runs synchronously, so they are set before
  // `openForm` returns.
  let signOut!: () => Promise<void>
  let answer!: (leave: boolean) => void
  let answerLoss!: ReturnType<typeof useSignOut>['answerLoss']
  const Form = defineComponent(() => {
    answer = useUnsavedChangesGuard(ref(true), ref(false), asking).resolveLeave
    ;({ signOut, answerLoss } = useSignOut())
    return () => null
  })
  mount(Form, { global: { plugins: [router] } })
  return {
    answerLoss,
    /** Presses "Выйти" and answers the form's question. */
    async signOut(leave: boolean) {
      // Awaited only after the answer, because the sign-out itself waits for it and would never
      // settle.
      const done = signOut()
      expect(asking.value).toBe(true)
      answer(leave)
      await done
      return { path: router.currentRoute.value.path, signedIn: isAuthenticated(), asksAgain: asking.value }
    },
  }
}
const message = () => useToastState().toasts.value.at(-1)?.message

it('leaves unsaved work alone until the user lets it go, and drafts until they are safe', async () => {
  const form = await openForm()
  const stayed = { path: '/form', signedIn: true, asksAgain: false }
  expect(await form.signOut(false)).toEqual(stayed)
  // This time the form lets go but the writing guard refuses. That the form asks again at all
  // shows that a stopped sign-out can be restarted.
  const release = registerWritingLeaveGuard(() => Promise.resolve(false))
  expect(await form.signOut(true)).toEqual(stayed)
  expect(message()).toContain('Черновик не сохранён.')
  release()
  expect(await form.signOut(true)).toEqual({ path: '/login', signedIn: false, asksAgain: false })
})

it.each([
  ['letters', () => useRunStore().letterDrafts.set('linkedin', { mode: 'fixed', text: 'Dear' })],
  ['messages', () => useRunStore().messageDrafts.set(1, { note: 'Dear' })],
  ['forms that an expired session has interrupted', () => keptDrafts.set('form', 'Dear')],
])('asks before %s are lost that were begun on another page', async (_, begin) => {
  const form = await openForm()
  begin()
  onTestFinished(() => resetRunStore())
  // Refusing comes first: it leaves the user signed in with the drafts intact, so the second round
  // is asked again.
  for (const lose of [false, true]) {
    const done = form.signOut(true)
    // The question about drafts follows the form's own, a few promises later, so it has to be
    // polled for.
    await vi.waitFor(() => expect(form.answerLoss.value).not.toBeNull())
    form.answerLoss.value!(lose)
    expect(await done).toMatchObject({ signedIn: !lose })
  }
})

it('tries again when the host could not forget the token, so that the next start is signed out', async () => {
  const form = await openForm()
  const { clearToken } = sidecar.bridge
  // Only the first call fails. The second reaches the fake's own `clearToken`, so the host's token
  // ends up null although the error was shown.
  sidecar.bridge.clearToken = vi.fn(clearToken).mockRejectedValueOnce(new Error('disk full'))
  expect(await form.signOut(true)).toEqual({ path: '/login', signedIn: false, asksAgain: false })
  expect([sidecar.hostToken, message()]).toEqual([null, 'Не удалось выйти из аккаунта. Попробуй ещё раз.'])
})
