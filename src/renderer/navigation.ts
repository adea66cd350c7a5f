/*
 * Describes the app's pages as static tables of sections and their tabs. Both tables are built
 * once, when the module loads, while translated labels are looked up on every read. Tab entries go
 * through one helper, and a section can be found again by its key in either table.
 */
import { t } from '@shared/i18n'
import type { NavIconName } from './components/sideBar/navIcons'

interface NavTab {
  path: string
  readonly label: string
}

/** A group of pages: one item in the sidebar, and a tab above the content for each page. */
export interface NavSection {
  /**
   * sectionOf finds a section by this, so it has to be unique across both tables: with a
   * duplicate, the first match wins.
   */
  key: string
  readonly label: string
  icon: NavIconName
  /** The sidebar item opens the first one. */
  tabs: readonly NavTab[]
}

// Labels are getters: each render translates them again, so they follow the interface language.

export const SECTIONS: readonly NavSection[] = [
  {
    key: 'home',
    get label() {
      return t('Главная')
    },
    icon: 'dashboard',
    tabs: [tab('/', () => t('Главная'))],
  },
  {
    key: 'run',
    get label() {
      return t('Запуск')
    },
    icon: 'play',
    tabs: [
      tab('/run', () => t('На компьютере')),
      tab('/platform', () => t('На сервере 24/7')),
      tab('/radars', () => t('Запуски')),
    ],
  },
  {
    key: 'vacancies',
    get label() {
      return t('Вакансии')
    },
    icon: 'search',
    tabs: [
      tab('/vacancies', () => t('Поиск')),
      tab('/swipe', () => t('Свайп')),
      tab('/market', () => t('Рынок')),
    ],
  },
  {
    key: 'funnel',
    get label() {
      return t('Воронка')
    },
    icon: 'funnel',
    tabs: [
      tab('/funnel', () => t('Стадии')),
      tab('/applications', () => t('История')),
      tab('/replies', () => t('Ответы за день')),
    ],
  },
  {
    key: 'linkedin',
    label: 'LinkedIn',
    icon: 'linkedin',
    tabs: [
      tab('/networking', () => t('Нетворкинг')),
      tab('/linkedin-answers', () => t('Анкета и ответы')),
      tab('/linkedin-writing', () => t('Статьи и посты')),
      tab('/linkedin-audit', () => t('Аудит профиля')),
      tab('/linkedin-import', () => t('Заполнить профиль')),
    ],
  },
  {
    key: 'resume',
    get label() {
      return t('Резюме')
    },
    icon: 'fire',
    tabs: [
      tab('/roast', () => t('Прожарка')),
      tab('/resume-builder', () => t('Резюме с нуля')),
      tab('/resume/history', () => t('История')),
      tab('/cover-letter', () => t('Сопроводительные')),
      tab('/checklist', () => t('Чеклист')),
      tab('/skill-tests', () => t('Тесты')),
    ],
  },
]

export const FOOTER_SECTIONS: readonly NavSection[] = [
  {
    key: 'account',
    get label() {
      return t('Кабинет')
    },
    icon: 'user',
    tabs: [
      tab('/account', () => t('Обзор')),
      tab('/account/profile', () => t('Профиль')),
      tab('/hh-accounts', () => t('Аккаунты HH')),
      tab('/account/ai', () => t('AI и письма')),
      tab('/account/automation', () => t('Автоматизация')),
      tab('/achievements', () => t('Достижения')),
    ],
  },
]

/**
 * Takes any value, so a caller needs no check of its own: the comparison is strict, and a missing
 * or unknown key gives undefined. The main sections are searched before those of the footer.
 */
export function sectionOf(key: unknown): NavSection | undefined {
  return [...SECTIONS, ...FOOTER_SECTIONS].find((section) => section.key === key)
}

/**
 * Has to stay a function declaration: the tables above call it while the module loads, when a
 * const arrow function down here would not be initialised yet.
 */
function tab(path: string, label: () => string): NavTab {
  return {
    path,
    // Calls the callback on each read. Storing its result instead would fix the label in the
    // language that was set when the module loaded.
    get label() {
      return label()
    },
  }
}
