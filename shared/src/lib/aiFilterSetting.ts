/** The name of the filter that judges vacancies by their titles. Whoever shows it passes it through `t`. */
export const AI_FILTER_LABEL = 'AI-фильтр вакансий'

/** The server stores the opposite of the switch; nothing stored means that the filter is off. */
export const aiFilterEnabledFromIgnoreFlag = (ignore: boolean | null | undefined): boolean => ignore === false
export const ignoreFlagFromAiFilterEnabled = (enabled: boolean): boolean => !enabled
