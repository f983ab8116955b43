document.getElementById('loading-text');
