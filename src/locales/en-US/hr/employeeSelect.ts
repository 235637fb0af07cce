/**
 * Words the employee search box and its empty result, which matches by number or name.
 */
export default { placeholder: 'Search employee no. or name', notFound: 'No matching employees' }
