/** The body with which the window starts an apply task. */
export function applyTask(platform: 'hh' | 'linkedin' | 'avito', params: Record<string, unknown> = {}) {
  return {
    kind: 'apply',
    platform,
    params: {
      query: 'аналитик',
      target_vacancies: 5,
      use_cover_letter: true,
      platform,
      speed: 'normal',
      random_skip: false,
      show_browser: false,
      filters: {},
      ...params,
    },
  }
}
