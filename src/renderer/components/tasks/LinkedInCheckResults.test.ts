/*
 * Mounts the results list with one LinkedIn vacancy in it twice and drives its retry buttons
 * against a fake sidecar. The first reset is refused, and the second is lost and then accepted.
 * The sidecar's log at the end shows how many requests the clicks became.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, it } from 'vitest'
import { initAuth } from '@/auth'
import { resetRunStore } from '@/stores/run'
import { useToastState } from '@shared/composables/useToast'
import { fakeSidecar, refusal } from '../../../../test/ui/fakeSidecar'
import LinkedInCheckResults from './LinkedInCheckResults.vue'

afterEach(resetRunStore)

it('frees a vacancy for another try once, wherever it is listed, and only when the sidecar agrees', async () => {
  const sidecar = fakeSidecar()
  await initAuth()
  const reset = 'POST /linkedin-answers/attempts/reset'
  sidecar.on['GET /linkedin-answers'] = () => ({ owner_id: 42 })
  sidecar.on[reset] = () => refusal(409, 'already_applied')
  const url = 'https://www.linkedin.com/jobs/view/7/'
  const unconfirmed = { title: 'QA', url, reason: 'submission_unknown' }
  const list = mount(LinkedInCheckResults, { props: { results: [unconfirmed, unconfirmed] } })
  const ways = () => list.findAll('button').filter((button) => button.text().includes('разрешить повтор'))
  const press = async () => {
    // Clicks both buttons before any answer is awaited, so the second click falls while the first
    // request is pending.
    await Promise.all(ways().map((button) => button.trigger('click')))
    await flushPromises()
  }

  await press()
  expect(useToastState().toasts.value.at(-1)?.message).toContain('Не удалось снять блокировку.')
  // A refusal must leave both buttons in place, because the vacancy is still blocked.
  expect(ways()).toHaveLength(2)

  const answers = [Promise.reject(new TypeError('lost')), { ok: true }]
  sidecar.on[reset] = () => answers.shift()!
  await press()
  expect(list.text().match(/Блокировка снята/g)).toHaveLength(2)
  expect(ways()).toHaveLength(0)
  // Four clicks make three requests: one for the refused press, then the lost one and its
  // successor. Both entries share that result, and every request names the owner and the vacancy.
  expect(sidecar.sent(reset)).toEqual(Array(3).fill({ expected_owner_id: 42, vacancy_url: url }))
})
