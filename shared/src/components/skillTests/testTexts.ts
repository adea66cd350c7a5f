import type { SkillTest, SkillTestStatus, SkillTestVariant } from '@shared/api'
import { t } from '@shared/i18n'
import { pluralRu } from '@shared/utils/pluralRu'

/** The states in which a test is under way. */
export const activeStates: readonly (string | undefined)[] = ['queued', 'running']

/** How many variants of a test are still to be passed: "2 из 3 вариантов". */
export function variantsLabel({ variants }: SkillTest): string {
  const left = variants.filter(({ passed }) => !passed).length
  const word = pluralRu(variants.length, t('варианта', {}, 'of'), t('вариантов'), t('вариантов'))
  return t('{p0} из {p1} {p2}', { p0: left, p1: variants.length, p2: word })
}

/** What the page says about a test that is over. */
interface TestEnding {
  badge: string
  tone: 'neutral' | 'good' | 'warn' | 'bad'
  lines: string[]
  /** Leads to where the user can mend what stopped the test. */
  link?: { to: string; label: string }
  /** Offers to ask for the status again. */
  uncertain?: boolean
  back: string
}

const said = (text: string | null | undefined) => (text ? [t(text)] : [])

const ENDINGS: Readonly<Record<string, (status: SkillTestStatus) => TestEnding>> = {
  done: ({ stats }) => {
    const failed = stats?.passed_status === 'failed'
    const passed = stats?.passed_status === 'passed'
    const questions = stats?.questions_answered
    return {
      badge: passed ? t('Тест пройден') : failed ? t('Тест не зачтён') : t('Тест завершён'),
      tone: passed ? 'good' : failed ? 'bad' : 'neutral',
      lines: [
        ...(questions ? [t('Вопросов: {p0}', { p0: questions })] : []),
        ...said(stats?.result_text),
        ...(failed ? [t('HH разрешит пересдать через месяц.')] : []),
      ],
      back: t('Назад к списку'),
    }
  },
  error: (status) => broken(t('Ошибка'), status),
  failed: (status) => broken(t('Задача прервана'), status),
  session_expired: () => ({
    badge: t('Сессия истекла'),
    tone: 'warn',
    lines: [t('Авторизуйся заново через раздел HH аккаунтов.')],
    link: { to: '/hh-accounts', label: t('Подключить аккаунт заново') },
    back: t('К списку тестов'),
  }),
  cancelled: ({ message }) => ({
    badge: t('Отменён'),
    tone: 'neutral',
    lines: said(message),
    back: t('Назад'),
  }),
  no_resume: () => ({
    badge: t('Нужно выбрать резюме'),
    tone: 'warn',
    lines: [t('Выбери «Резюме для откликов» в разделе «AI и письма», затем вернись к тестам.')],
    link: { to: '/account/ai', label: t('Выбрать резюме') },
    back: t('К списку тестов'),
  }),
}

const broken = (badge: string, { message }: SkillTestStatus): TestEnding => ({
  badge,
  tone: 'bad',
  lines: [t(message || 'Не удалось завершить тест. Вернись к списку и проверь подключённый аккаунт.')],
  back: t('К списку тестов'),
})

const uncertain = ({ message }: SkillTestStatus): TestEnding => ({
  badge: t('Статус пока неизвестен'),
  tone: 'neutral',
  lines: [t(message || 'Не удалось подтвердить результат. Проверь статус или вернись к списку.')],
  uncertain: true,
  back: t('К списку тестов'),
})

export function endingOf(status: SkillTestStatus): TestEnding {
  const state = status.state ?? ''
  return (Object.hasOwn(ENDINGS, state) ? ENDINGS[state] : undefined)?.(status) ?? uncertain(status)
}

/** The mark of tests in which the AI is still learning, the same in every language. */
export const BETA = 'BETA'

/** How the user's last attempt at a variant ended, if that matters. */
export function variantState({ passed, last_status: last }: SkillTestVariant): string {
  if (passed) return t('Пройден')
  if (last === 'failed') return t('Не зачтено')
  return last === 'unknown' ? t('Завершён') : ''
}
