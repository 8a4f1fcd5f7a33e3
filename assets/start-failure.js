// Says in front of the splash why the program does not start. It stands apart from the program, so
// that it still speaks when a file of that is missing or broken.
addEventListener(
  'error',
  event => {
    const splash = document.getElementById('splash');
    if (!splash || document.body.classList.contains('ready')) return;
    const file = event.target instanceof HTMLElement && !(event.target instanceof HTMLImageElement);
    const cause = file
      ? `${(event.target.src ?? event.target.href).split('/').pop()} is missing. Installing Kelderon again brings it back.`
      : (event.error?.message ?? event.message);
    /** @param {string} tag @param {string} className @param {string} textContent */
    const add = (tag, className, textContent) => {
      const made = Object.assign(document.createElement(tag), { className, textContent });
      splash.append(made);
      return made;
    };
    // The first failure is the cause of those that follow.
    if (splash.querySelector('.cause')) return;
    splash.querySelector('span')?.remove();
    add('p', 'cause', `Kelderon could not start: ${cause}`);
    add('pre', '', event.error?.stack ?? '');
    add('button', 'btn primary', 'Try again').addEventListener('click', () => location.reload());
  },
  true, // files that do not load say so to themselves alone
);
