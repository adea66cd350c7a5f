/** Whether match scores are shown. Decided at start, see `initBodyFlag`. */
export const useMatchFlag = (): boolean => document.body.classList.contains('match')
