document.querySelector('h1')!.textContent = new URLSearchParams(location.search).get('name')
