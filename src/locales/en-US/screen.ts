/**
 * Words the opening of a shared screen, with {n} as the seconds until the next try.
 */
export default {
  share: {
    opening: 'Opening screen…',
    openFailed: 'Unable to open screen',
    retryIn: 'Retrying in {n}s',
  },
}
