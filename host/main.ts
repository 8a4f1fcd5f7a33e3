console.log('Kelderon');
