/*
 * Checks the panel in which the user answers the questions that stopped LinkedIn applications, and
 * fills in the general questionnaire. The fake sidecar answers each read with the current `hub`,
 * so a test changes what is stored by assigning `hub` and then reloading. Saves go through
 * handlers that a test sets in `sidecar.on`, and `sidecar.sent` returns the bodies that arrived.
 * The run store connects the panel to the sidecar, and resetting it plays the end of a sign-in.
 */
import { flushPromises, mount, type VueWrapper } from '@vue/test-utils'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { initAuth } from '@/auth'
import type { LinkedInAnswerHub, LinkedInScreeningQuestion } from '@/lib/SidecarClient'
import { resetRunStore, useRunStore } from '@/stores/run'
import { fakeSidecar, refusal } from '../../../../test/ui/fakeSidecar'
import LinkedInAnswersPanel from './LinkedInAnswersPanel.vue'

const JOB = 'https://www.linkedin.com/jobs/view/123/'
const OTHER_JOB = 'https://www.linkedin.com/jobs/view/456/'

/**
 * The id is also the label, which lets `form` find a question by its legend.
 */
const asked = (
  id: string,
  kind: string,
  fields: Partial<LinkedInScreeningQuestion> = {},
): LinkedInScreeningQuestion => ({
  id,
  vacancy_url: JOB,
  title: 'Data Analyst',
  question: { label: id, kind, options: [], required: true },
  answer: null,
  revision: 1,
  can_remember: true,
  ...fields,
})

/**
 * The hub's revision 5 guards the questionnaire, while each question has a revision of its own.
 * The profile carries a field outside its type, which a save must send back untouched.
 */
const hubOf = (owner: number, questions: LinkedInScreeningQuestion[]): LinkedInAnswerHub => ({
  owner_id: owner,
  revision: 5,
  profile: {
    city: 'Казань',
    country: '',
    location: '',
    salary_amount: null,
    salary_currency: 'EUR',
    salary_period: 'year',
    salary_basis: 'gross',
    notice_value: null,
    notice_unit: 'weeks',
    cet_available: null,
    experience_years: null,
    english_level: '',
    ai_answers_enabled: false,
    ...{ unknown_field: [1] },
  },
  questions,
  saved_answers: [],
})

let sidecar: ReturnType<typeof fakeSidecar>
let hub: LinkedInAnswerHub
let panel: VueWrapper

async function open(busy = false) {
  panel = mount(LinkedInAnswersPanel, { props: { busy }, attachTo: document.body })
  await flushPromises()
}
/**
 * The questionnaire is a form with a legend too, so `form` and `save` work for it as well.
 */
const form = (question: string) =>
  panel.findAll('form').find((found) => found.find('legend').text() === question)!
const answerOf = (question: string) => form(question).get<HTMLInputElement>('[name=answer]')
const city = () => panel.get<HTMLInputElement>('[name=city]')
const button = (text: string) => panel.findAll('button').find((found) => found.text() === text)!
const works = (text: string) => button(text).attributes('disabled') === undefined

async function save(question: string) {
  await form(question).trigger('submit')
  await flushPromises()
}
/** A reload that the panel does by itself. */
async function reload() {
  // This event makes the panel read the answers again. The timers are fake, so the short delay
  // before the read has to be advanced by hand.
  sidecar.emit({ type: 'jwt_refreshed' })
  await vi.advanceTimersByTimeAsync(20)
  await flushPromises()
}

beforeEach(async () => {
  // Comes first, so that timers started by the store or the panel are under the test's control.
  vi.useFakeTimers()
  sidecar = fakeSidecar()
  sidecar.on['GET /linkedin-answers'] = () => hub
  await initAuth()
  await useRunStore().init()
})
afterEach(() => {
  // Closing the panel keeps unsaved edits as a draft, and the reset drops that draft. Without
  // both, edits would leak into the next test.
  panel.unmount()
  resetRunStore()
  vi.useRealTimers()
})

describe('unsaved edits', () => {
  it('survive a reload, and leaving the page; a box stays as it was set', async () => {
    hub = hubOf(42, [asked('years', 'number'), asked('why', 'textarea')])
    await open()
    await answerOf('why').setValue('Люблю')
    await form('why').get('[type=checkbox]').setValue(false)
    // Only the box of this question is changed. Its value still equals the stored one, so it
    // doesn't count as edited and the reload may replace the value, but not the box.
    await form('years').get('[type=checkbox]').setValue(false)
    await city().setValue('Тверь')

    // Someone else's answer under revision 2, while the user's edit started from revision 1.
    const changed = asked('why', 'textarea', { revision: 2, answer: 'Чужое' })
    hub = { ...hubOf(42, [asked('years', 'number', { answer: '3', revision: 2 }), changed]), revision: 9 }
    await reload()
    const shown = () => [answerOf('years').element.value, answerOf('why').element.value, city().element.value]
    expect(shown()).toEqual(['3', 'Люблю', 'Тверь'])
    expect(form('years').get<HTMLInputElement>('[type=checkbox]').element.checked).toBe(false)

    // Closing turns the edits into a draft, and opening restores them, since "Люблю" still differs
    // from the stored "Чужое". The box comes back with its answer.
    panel.unmount()
    await open()
    expect(shown()).toEqual(['3', 'Люблю', 'Тверь'])
    expect(form('why').get<HTMLInputElement>('[type=checkbox]').element.checked).toBe(false)

    // What they started from is no longer stored, so the sidecar can tell.
    sidecar.on['PUT /linkedin-answers/questions/why'] = () => refusal(409, 'answers_changed')
    await save('why')
    expect(sidecar.sent('PUT /linkedin-answers/questions/why')).toEqual([
      { expected_owner_id: 42, expected_revision: 1, answer: 'Люблю', remember: false },
    ])
    expect(panel.get('[role=alert]').text()).toContain('Анкета изменилась.')
    await button('Отбросить черновик и загрузить сохранённые ответы').trigger('click')
    await flushPromises()
    // Discarding replaces every edit, in the questions and the questionnaire alike.
    expect(shown()).toEqual(['3', 'Чужое', 'Казань'])
    expect(panel.find('[role=alert]').exists()).toBe(false)
  })

  it('are asked about before the window closes, on the page and after it', async () => {
    // `dispatchEvent` returns false when a listener cancels the event, which is how a page asks
    // before it closes.
    const hasQuestion = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
    hub = hubOf(42, [asked('why', 'textarea')])
    await open()
    const before = hasQuestion()
    await answerOf('why').setValue('Моё')
    const onPage = hasQuestion()
    panel.unmount()
    // The panel is gone, but its draft still holds the edit, so the warning must last until the
    // reset drops the draft.
    const afterwards = hasQuestion()
    resetRunStore()
    expect([before, onPage, afterwards, hasQuestion()]).toEqual([false, true, true, false])
  })

  it('belong to their owner, and end with the sign-in', async () => {
    hub = hubOf(42, [asked('why', 'textarea')])
    await open()
    await answerOf('why').setValue('Моё')
    await city().setValue('Тверь')
    const own = hub
    const shown = () => [answerOf('why').element.value, city().element.value]

    // Another account with a question of the same id: the edits of account 42 must not show up
    // under it, yet must return with their owner.
    hub = hubOf(7, [asked('why', 'textarea')])
    await reload()
    expect(shown()).toEqual(['', 'Казань'])
    hub = own
    await reload()
    expect(shown()).toEqual(['Моё', 'Тверь'])

    // The order matters: the reset comes while the panel still holds the edits, so closing it
    // afterwards must not keep them for the next sign-in.
    resetRunStore()
    panel.unmount()
    await open()
    expect(shown()).toEqual(['', 'Казань'])
  })
})

it('sends a number as the text that was typed, and nothing for an empty field', async () => {
  hub = hubOf(42, [asked('years', 'number', { can_remember: false })])
  // Stores the answer in `hub` as well, so that a later read agrees with the save.
  sidecar.on['PUT /linkedin-answers/questions/years'] = ({ body }) => {
    const { answer } = body as { answer: string }
    return (hub = hubOf(42, [asked('years', 'number', { answer, revision: 2, can_remember: false })]))
  }
  await open()
  // The field is still empty. The single request expected below proves that this save sent
  // nothing.
  await save('years')
  // As a number this would become 7 and lose the zero that the user typed.
  await answerOf('years').setValue('07')
  await save('years')
  expect(sidecar.sent('PUT /linkedin-answers/questions/years')).toEqual([
    { expected_owner_id: 42, expected_revision: 1, answer: '07', remember: false },
  ])
  expect(form('years').get('button').text()).toBe('Ответ сохранён')
})

it('sends the questionnaire whole, with the fields that it does not know', async () => {
  hub = hubOf(42, [asked('why', 'textarea')])
  sidecar.on['PUT /linkedin-answers/profile'] = ({ body }) => {
    const { profile } = body as Pick<LinkedInAnswerHub, 'profile'>
    return (hub = { ...hub, profile, revision: 6 })
  }
  await open()
  await answerOf('why').setValue('Люблю')
  await panel.get('[name=salary_amount]').setValue('1500.5')
  await save('Общие сведения для откликов')
  const [sent] = sidecar.sent('PUT /linkedin-answers/profile') as [{ profile: object }]
  expect(sent).toMatchObject({ expected_owner_id: 42, expected_revision: 5 })
  // Comparing the JSON covers the unknown field and the order of the keys. The salary becomes the
  // number 1500.5, unlike the answer to a number question, which stays text.
  expect(JSON.stringify(sent.profile)).toBe(
    JSON.stringify({ ...hubOf(42, []).profile, salary_amount: 1500.5 }),
  )
  // Nothing is left to save in the questionnaire, while the unsaved answer to the question stays:
  // a saved questionnaire replaces only its own edits.
  expect(works('Сохранить анкету')).toBe(false)
  expect(answerOf('why').element.value).toBe('Люблю')
})

it('knows what was saved although the answer was lost, and says when nothing was', async () => {
  // Fails without any answer from the sidecar, so the panel can't tell from the error whether the
  // save took effect.
  const lost = () => Promise.reject(new TypeError('lost'))
  hub = hubOf(42, [asked('why', 'textarea')])
  sidecar.on['PUT /linkedin-answers/questions/why'] = lost
  sidecar.on['PUT /linkedin-answers/profile'] = ({ body }) => {
    hub = { ...hub, profile: (body as Pick<LinkedInAnswerHub, 'profile'>).profile, revision: 6 }
    return lost()
  }
  await open()
  await answerOf('why').setValue('Люблю')
  // Nothing was stored this time: the hub still has null for the question, so the failure is
  // reported.
  await save('why')
  expect(panel.get('[role=alert]').text()).toContain('Не удалось сохранить ответ.')
  // Now the sidecar stores the answer before the reply is lost. Only another read can show the
  // panel that the text in the field is the stored one.
  sidecar.on['PUT /linkedin-answers/questions/why'] = () => {
    hub = hubOf(42, [asked('why', 'textarea', { answer: 'Люблю', revision: 2 })])
    return lost()
  }
  await save('why')
  expect(form('why').get('button').text()).toBe('Ответ сохранён')
  await city().setValue('Тверь')
  await save('Общие сведения для откликов')
  expect([works('Сохранить анкету'), city().element.value]).toEqual([false, 'Тверь'])
  expect(panel.find('[role=alert]').exists()).toBe(false)
})

it('lets an application go on when all its answers are stored and nothing else runs', async () => {
  const ready = asked('why', 'textarea', { answer: 'Люблю' })
  // The first two questions share an address and count as one vacancy. The third has an address
  // that isn't accepted, so it is left out, and its missing answer holds nothing up.
  hub = hubOf(42, [ready, asked('years', 'number'), asked('lost', 'text', { vacancy_url: `${JOB}?trk=1` })])
  await open()
  // Whether the check can be repeated, then whether the application can be sent.
  const ways = () => [works('Повторить проверку'), works('Продолжить и отправить')]
  expect(panel.get('h2').text()).toBe('Анкета и ответы · 1 вакансия ждёт ответа')
  expect(panel.text()).not.toContain('lost')
  expect(ways()).toEqual([true, false])

  // A manual question blocks sending even with an answer, because only the user can deal with it
  // on LinkedIn.
  hub = hubOf(42, [ready, asked('signature', 'manual', { answer: 'x' })])
  await reload()
  expect(ways()).toEqual([true, false])

  hub = hubOf(42, [ready])
  await reload()
  expect(ways()).toEqual([true, true])
  await button('Продолжить и отправить').trigger('click')
  await button('Повторить проверку').trigger('click')
  // The flag is true for the repeated check and false for the button that goes on to send.
  expect(panel.emitted('retry')).toEqual([
    [JOB, false],
    [JOB, true],
  ])

  // The stored answer is no longer the one on screen, so sending is blocked. Typing the stored
  // text again lifts the block without a save.
  await answerOf('why').setValue('Очень люблю')
  expect(ways()).toEqual([true, false])
  await answerOf('why').setValue('Люблю')
  await city().setValue('Тверь')
  // An unsaved questionnaire blocks both ways, as does a run in progress further down.
  expect(ways()).toEqual([false, false])
  await city().setValue('Казань')
  await panel.setProps({ busy: true })
  expect(ways()).toEqual([false, false])
})

it('takes the answer to a save over that of an older read, and reads again while a run goes on', async () => {
  hub = hubOf(42, [asked('why', 'textarea'), asked('years', 'number', { vacancy_url: OTHER_JOB })])
  await open(true)
  const old = hub
  let answerRead: (hub: LinkedInAnswerHub) => void = () => {}
  // This read hangs until `answerRead` is called, which lets the save below overtake it.
  sidecar.on['GET /linkedin-answers'] = () => new Promise((resolve) => (answerRead = resolve))
  await vi.advanceTimersByTimeAsync(5000)

  hub = hubOf(42, [asked('why', 'textarea', { answer: 'Люблю', revision: 2 })])
  sidecar.on['PUT /linkedin-answers/questions/why'] = () => hub
  await answerOf('why').setValue('Люблю')
  await save('why')
  // The old read has no answer to the question and would undo the save on screen. Both hubs carry
  // revision 5, so that number can't tell which one is newer.
  answerRead(old)
  await flushPromises()
  expect(form('why').get('[type=submit]').text()).toBe('Ответ сохранён')

  sidecar.on['GET /linkedin-answers'] = () => hubOf(42, [])
  // The end of the run makes the panel read once more. With no questions left, the heading loses
  // its count.
  await panel.setProps({ busy: false })
  await flushPromises()
  expect(panel.get('h2').text()).toBe('Анкета и ответы')
})
