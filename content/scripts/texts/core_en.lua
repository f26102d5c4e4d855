Texts.Add('en', {
  [361] = 'Leave the game?',
  time_days = '{0} d', time_hours = '{0} h', time_minutes = '{0} min',
  [10001] = '{0} {0:day|days}',
  [10002] = 'Forever',
  went_through = 'That went through after all.',
  unknown_result = 'That did not work ({0}). Please try again.',
})

ResultCodes.Add {
  ERROR_OPERATE_FAILED = 'That did not work. Please try again.',
  ERROR_NOTE_FETCH_NOMAIL = 'This letter is no longer there.',
}
