export default {
  detailFailed: 'Could not load the request. Please retry.',
}
