export default { placeholder: 'Please select a work center' }
